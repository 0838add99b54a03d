/** What the shell hands to the bridge script of a page: the one way from a window to the main process. */
export interface DesktopPage {
  readonly platform: 'darwin' | 'win32' | 'linux';
  /** Resolves with the handler's answer; rejects with an Error that carries the message the handler threw. */
  request(channel: string, ...payload: unknown[]): Promise<unknown>;
  /** Listens to the events of one channel; returns the way to stop. */
  on(channel: string, listener: (payload: unknown) => void): () => void;
  /** The disk path of a file that the user picked or dropped; '' for a file that is not from the disk. */
  getPathForFile(file: File): string;
}
