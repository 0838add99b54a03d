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

export interface ChooserRequest extends OpenFileOptions {
  kind: 'file' | 'folder' | 'save';
}

/** Answers the chosen paths, none when the user cancelled. */
export type Chooser = (request: ChooserRequest) => Promise<string[]>;

export class Dialogs {
  private chooser: Chooser;

  constructor(private readonly systemChooser: Chooser) {
    this.chooser = systemChooser;
  }

  async openFile(options: OpenFileOptions = {}): Promise<OpenAnswer> {
    const filePaths = await this.chooser({ ...options, kind: 'file' });
    return { canceled: filePaths.length === 0, filePaths };
  }

  /** A new folder can be made in it. */
  async openFolder(options: DialogOptions = {}): Promise<OpenAnswer> {
    const filePaths = await this.chooser({ ...options, kind: 'folder' });
    return { canceled: filePaths.length === 0, filePaths };
  }

  async saveFile(options: SaveFileOptions = {}): Promise<SaveAnswer> {
    const [filePath] = await this.chooser({ ...options, kind: 'save' });
    return filePath ? { canceled: false, filePath } : { canceled: true };
  }

  /** Puts a chooser in place of the system's, for tests; returns the way back. */
  useChooser(chooser: Chooser): () => void {
    this.chooser = chooser;
    return () => {
      this.chooser = this.systemChooser;
    };
  }
}
