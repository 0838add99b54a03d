import type { IpcResult } from '../../bridge';

/** The data of an answer, or an error with the answer's text (`fallback` when it has none). */
export function dataOf<Data>(answer: IpcResult<Data>, fallback: string): NonNullable<Data> {
  if (!answer.success) throw new Error(answer.error || fallback);
  if (answer.data === undefined || answer.data === null) throw new Error(fallback);
  return answer.data;
}
