import { setTimeout as sleep } from 'node:timers/promises';
import { withGateway } from '../../generation';
import { GatewayError, NewApiService } from '../../remote';
import { isLostAnswer, ServiceLocked, type TaskRunContext } from '../../tasks';
import { throttleStreamText } from './throttleStreamText';

/** What the models have answered so far, by the step that asked. */
export type VudeziAnswers = Record<string, string>;

type OnText = (text: string) => void;

/** Before a lost answer is asked for again. A line that was gone for a minute leaves no hole in the report. */
const PAUSES_MS = [1000, 8000, 30_000];
const PAUSE_WHILE_LOCKED_MS = 5000;

export type AskModels = ReturnType<typeof askModels>;

export interface VudeziModels {
  vision: string;
  chat: string;
}

/**
 * Asks the models of one breakdown. What was answered before is not asked, and paid for, again: `earlier` holds it, and
 * `remember` hears of every new answer.
 */
export function askModels({ signal, earlier = {}, remember, wait, ...choice }: AskOptions) {
  const answers = { ...earlier };
  let { modelsOf } = choice;
  let models: VudeziModels | undefined;
  /** Shared by all questions: where one has waited in vain, the next need not. */
  let pauses = [...PAUSES_MS];

  /** Somebody may sign in or out while the film is looked at: no gateway knows the models of another one. */
  async function modelsFor(accountId = ''): Promise<VudeziModels> {
    const isOther = modelsOf !== undefined && modelsOf !== accountId;
    if (!models || isOther) models = await choice.findModels(isOther);
    modelsOf = accountId;
    return models;
  }

  async function patiently<Answer>(ask: Ask<Answer>): Promise<Answer> {
    for (;;) {
      try {
        const answer = await withGateway(async ({ baseUrl, apiKey, accountId }) =>
          ask(new NewApiService(baseUrl, apiKey), await modelsFor(accountId)),
        );
        pauses = [...PAUSES_MS];
        wait?.();
        return answer;
      } catch (error) {
        signal.throwIfAborted();
        const isLocked = error instanceof ServiceLocked;
        if (isLocked) wait?.(error);
        const pause = isLocked ? wait && PAUSE_WHILE_LOCKED_MS : isLost(error) && pauses.shift();
        if (!pause) throw error;
        await sleep(pause, undefined, { signal });
      }
    }
  }

  async function once(step: string, ask: Ask<string>): Promise<string> {
    const known = answers[step];
    if (known !== undefined) return known;
    signal.throwIfAborted();
    const answer = await patiently(ask);
    answers[step] = answer;
    remember?.({ ...answers });
    return answer;
  }

  return {
    answers,
    /** Ends once there is a gateway to ask. */
    begin: () => patiently(async () => undefined),
    /** Shows frames to the vision model. `onText` follows what it writes. */
    look: (step: string, frames: string[], prompt: string, onText: OnText) =>
      once(step, (service, { vision }) =>
        service.visionBatch(frames, prompt, vision, signal, throttleStreamText(onText)),
      ),
    /** Has the chat model write. */
    write: (step: string, instructions: string, prompt: string, onText: OnText) =>
      once(step, (service, { chat }) =>
        service.completeChat(instructions, prompt, chat, signal, throttleStreamText(onText)),
      ),
  };
}

type Ask<Answer> = (service: NewApiService, models: VudeziModels) => Promise<Answer>;

interface AskOptions {
  signal: AbortSignal;
  /** With true it finds those of the gateway that is in use now, whatever the request has named. */
  findModels(isOtherGateway: boolean): Promise<VudeziModels>;
  /** The account whose gateway knows the model that the request names; "" for the user's own gateway. */
  modelsOf?: string;
  earlier?: VudeziAnswers;
  remember?(answers: VudeziAnswers): void;
  /** Of a task, which waits until somebody has signed in again. */
  wait?: TaskRunContext['wait'];
}

/** Nobody has heard what the model said, or it was never asked. */
function isLost(error: unknown): boolean {
  return isLostAnswer(error) || (error instanceof GatewayError && error.status === undefined);
}
