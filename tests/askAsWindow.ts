import type { AnswerOf, AskOf, IpcFailure, IpcSuccess, Requests } from '../bridge';
import { ipc, type Requester } from '../platform/desktop';

/** The contents of an open window, which hand what they are told to `send`. */
export function makeWindow(send: Requester['send'] = () => {}): Requester {
  return { id: 1, isDestroyed: () => false, send, onDestroyed: () => () => {} };
}

const someWindow = makeWindow();

/** Asks the handlers of this process as a window would. */
export function ask<C extends keyof Requests>(channel: C, payload?: AskOf<C>): Promise<AnswerOf<C>> {
  return ipc.invoke(someWindow, channel, payload) as Promise<AnswerOf<C>>;
}

/** The data of a good answer; throws the error of a failed one. */
export async function dataOf<Data>(answer: Promise<IpcSuccess<Data> | IpcFailure>): Promise<Data> {
  const result = await answer;
  if (!result.success) throw new Error(result.error);
  return result.data as Data;
}
