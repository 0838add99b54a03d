import { type ProjectFile, pathInProject } from '../../../common/project';
import { dataOf, textKey } from '../../stores';

/** Where the text of an editor comes from and goes to. */
export interface TextSource {
  /** Names the text for as long as it is unsaved, over restarts too; begins with its project: "p1/ep-001/script.md". */
  key: string;
  /** From where the addresses of its pictures count in the project; "" is the project itself. */
  folder?: string;
  /** Nothing when there is no file. */
  read(): Promise<string | undefined>;
  /** Answers what is kept when that is not the very text. */
  write(text: string): Promise<string | undefined>;
  /** The typed text with what others have changed in the file, when neither takes anything from the other. */
  merge?(typed: string, saved: string, found: string): string | undefined;
}

/** A file of a project, or of one of its episodes. */
export function fileSource(file: ProjectFile): TextSource {
  return {
    key: textKey(file),
    folder: pathInProject(file).split(/[/\\]/).slice(0, -1).join('/'),
    async read() {
      const { exists } = dataOf(await appBridge.file.exists(file), 'Failed to read file');
      return exists ? dataOf(await appBridge.file.readFile(file), 'Failed to read file').content : undefined;
    },
    async write(content) {
      dataOf(await appBridge.file.save({ ...file, content }), 'Failed to save file');
      return undefined;
    },
  };
}
