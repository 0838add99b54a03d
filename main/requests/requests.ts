import {
  type AnswerOf,
  type AskOf,
  type EventPayload,
  type Events,
  type IpcFailure,
  ipcFail,
  type Requests,
} from '../../bridge';
import { ipc, type Requester } from '../../platform/desktop';
import { explainFailure } from './explainFailure';

type MaybePromise<T> = T | Promise<T>;

/** Answers a channel with `handler`, in place of whatever answered it before. */
export function registerIpcHandler<C extends keyof Requests>(
  channel: C,
  handler: (payload: AskOf<C>) => MaybePromise<AnswerOf<C>>,
): void {
  registerIpcHandlerWithSender(channel, (payload) => handler(payload));
}

/** The same for a family that reports progress to the window that asked. */
export function registerIpcHandlerWithSender<C extends keyof Requests>(
  channel: C,
  handler: (payload: AskOf<C>, requester: Requester) => MaybePromise<AnswerOf<C>>,
): void {
  ipc.removeHandler(channel);
  ipc.handle(
    channel,
    inWords((requester, payload) => handler(payload as AskOf<C>, requester)),
  );
}

/** The same for the few channels that are asked with two texts. */
export function registerIpcHandlerOfTwo<C extends keyof Requests>(
  channel: C,
  handler: (first: string, second: string) => MaybePromise<AnswerOf<C>>,
): void {
  ipc.removeHandler(channel);
  ipc.handle(
    channel,
    inWords((_, first, second) => handler(String(first), String(second))),
  );
}

/** Some channels answer plainly, and their failures fail the request: these too are read by the user. */
function inWords(
  handler: (requester: Requester, ...payload: unknown[]) => unknown,
): (requester: Requester, ...payload: unknown[]) => Promise<unknown> {
  return async (requester, ...payload) => {
    try {
      return await handler(requester, ...payload);
    } catch (error) {
      throw new Error(explainFailure(error), { cause: error });
    }
  };
}

export function sendToAllWindows<C extends keyof Events>(channel: C, payload: EventPayload<C>): void {
  ipc.sendToAll(channel, payload);
}

/**
 * Turns a function that throws into one that answers: the failure envelope carries the error's message,
 * or `fallback` when something other than an error was thrown. The log tells it after `logPrefix`.
 */
export function answer<Payload extends unknown[], Answer>(
  fallback: string,
  work: (...payload: Payload) => MaybePromise<Answer>,
  logPrefix = `[${fallback}]`,
): (...payload: Payload) => Promise<Answer | IpcFailure> {
  return async (...payload) => {
    try {
      return await work(...payload);
    } catch (error) {
      console.error(logPrefix, error);
      return ipcFail(explainFailure(error, fallback));
    }
  };
}
