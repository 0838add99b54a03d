/** The answer of a request: test `success` first. */
export type IpcResult<Data = undefined> = IpcSuccess<Data> | IpcFailure;

export interface IpcFailure {
  success: false;
  error: string;
  code?: string;
}

export type IpcSuccess<Data> = undefined extends Data
  ? { success: true; data?: Data }
  : { success: true; data: Data };

/** Answers that carry their fields beside `success` instead of in `data`. */
export type IpcFlat<Fields = unknown> = ({ success: true } & Fields) | IpcFailure;

export function ipcOk<Data = undefined>(data?: Data): IpcSuccess<Data> {
  return { success: true, data } as IpcSuccess<Data>;
}

export function ipcFail(error: string, code?: string): IpcFailure {
  return code === undefined ? { success: false, error } : { success: false, error, code };
}
