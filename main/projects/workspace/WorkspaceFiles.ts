import type { AspectRatio } from '../../../common/visualSpec';

/** What a new workspace gets from the compositions: a project's own folder, or each episode's. */
export interface WorkspaceFiles {
  /** Copies the composition template into the folder and writes its index.html in that frame. */
  writeComposition(folder: string, options: { aspectRatio: AspectRatio }): Promise<void>;
  /** Copies the fonts that ship with the program into the folder's `fonts`, with their font-face.css. */
  writeFonts(folder: string): Promise<void>;
}
