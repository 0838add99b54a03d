import type { Window } from './Window';

export interface FileFilter {
  name: string;
  /** Without dots: ['png', 'jpg']. */
  extensions: string[];
}

export interface DialogOptions {
  title?: string;
  /** A folder, or for `saveFile` a folder with a file name, or the name alone. */
  defaultPath?: string;
  /** The window that the dialog belongs to; the focused one when absent. */
  window?: Window;
}

export interface OpenFileOptions extends DialogOptions {
  filters?: FileFilter[];
  multiple?: boolean;
}

export interface SaveFileOptions extends DialogOptions {
  filters?: FileFilter[];
}

export interface OpenAnswer {
  canceled: boolean;
  filePaths: string[];
}

export interface SaveAnswer {
  canceled: boolean;
  filePath?: string;
}

export type ChooserRequest =
  | ({ kind: 'file' } & OpenFileOptions)
  | ({ kind: 'folder' } & DialogOptions)
  | ({ kind: 'save' } & SaveFileOptions);

/** Answers the chosen paths, none when the user cancelled. */
export type Chooser = (request: ChooserRequest) => Promise<string[]>;

export interface Dialogs {
  openFile(options?: OpenFileOptions): Promise<OpenAnswer>;
  /** A new folder can be made in it. */
  openFolder(options?: DialogOptions): Promise<OpenAnswer>;
  saveFile(options?: SaveFileOptions): Promise<SaveAnswer>;
  /** Puts a chooser in place of the system's, for tests; returns the way back. */
  useChooser(chooser: Chooser): () => void;
}
