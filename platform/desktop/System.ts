/** Hands things over to the operating system. */
export interface System {
  /** Opens http, https and mailto addresses with the system's program for them; refuses any other. */
  openExternal(address: string): Promise<void>;
  /** Opens a file or folder with the system's program for it. Fails with the system's words. */
  openPath(path: string): Promise<void>;
  /** Shows a file in the system's file manager. */
  showInFolder(path: string): Promise<void>;
}
