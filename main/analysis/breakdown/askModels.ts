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

/**
 * Asks the models of one breakdown. What was answered before is not asked, and paid for, again: `earlier` holds it, and
 * `remember` hears of every new answer.
 */
export function askModels(
  models: { vision: string; chat: string },
  { signal, earlier = {}, remember, wait }: AskOptions,
) {
  const answers = { ...earlier };
  /** Shared by all questions: where one has waited in vain, the next need not. */
  let pauses = [...PAUSES_MS];

  async function patiently<Answer>(ask: (service: NewApiService) => Promise<Answer>): Promise<Answer> {
    for (;;) {
      try {
        const answer = await withGateway(({ baseUrl, apiKey }) => ask(new NewApiService(baseUrl, apiKey)));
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

  async function once(step: string, ask: (service: NewApiService) => Promise<string>): Promise<string> {
    const known = answers[step];
    if (known !== undefined) return known;
    signal.throwIfAborted();
    const answer = await patiently(ask);
    answers[step] = answer;
    remember?.({ ...answers });
    return answer;
  }

  return {
    /** Ends once there is a gateway to ask. */
    begin: () => patiently(async () => undefined),
    /** Shows frames to the vision model. `onText` follows what it writes. */
    look: (step: string, frames: string[], prompt: string, onText: OnText) =>
      once(step, (service) =>
        service.visionBatch(frames, prompt, models.vision, signal, throttleStreamText(onText)),
      ),
    /** Has the chat model write. */
    write: (step: string, instructions: string, prompt: string, onText: OnText) =>
      once(step, (service) =>
        service.completeChat(instructions, prompt, models.chat, signal, throttleStreamText(onText)),
      ),
  };
}

interface AskOptions {
  signal: AbortSignal;
  earlier?: VudeziAnswers;
  remember?(answers: VudeziAnswers): void;
  /** Of a task, which waits until somebody has signed in again. */
  wait?: TaskRunContext['wait'];
}

/** Nobody has heard what the model said, or it was never asked. */
function isLost(error: unknown): boolean {
  return isLostAnswer(error) || (error instanceof GatewayError && error.status === undefined);
}
