import { useRef, useState } from 'react';
import type { PickedFiles } from '../../../bridge/requests';
import { messageOf } from '../../../common/errors';
import { baseNameOf } from '../../../common/paths';
import { t } from '../../language';

/** A file that the user gave a tool. */
export interface PickedFile<Facts> {
  path: string;
  name: string;
  /** Where this window loads it from; empty while it is being read. */
  url: string;
  /** What was read of it. */
  facts?: Facts;
}

interface FileKind<Facts> {
  choose: () => Promise<PickedFiles>;
  extensions: readonly string[];
  /** Throws the reason, in words for the user. */
  read: (path: string, url: string) => Promise<Facts>;
  /** What is said when this window cannot load the file. */
  unavailable: string;
}

export type FilePicker<Facts> = ReturnType<typeof usePickedFile<Facts>>;

/** One file of a kind: picked in the system's dialog, or dropped on the window. */
export function usePickedFile<Facts>(kind: FileKind<Facts>) {
  const [file, setFile] = useState<PickedFile<Facts>>();
  const [error, setError] = useState('');
  const [isReading, setReading] = useState(false);
  const latest = useRef(0);

  async function take(path: string): Promise<void> {
    const turn = ++latest.current;
    const name = baseNameOf(path);
    setFile({ path, name, url: '' });
    setError('');
    setReading(true);
    let url = '';
    let facts: Facts | undefined;
    let problem = '';
    try {
      url = await localFileUrl(path, kind.unavailable);
      facts = await kind.read(path, url);
    } catch (reason) {
      problem = messageOf(reason, kind.unavailable);
    }
    // Another file was chosen meanwhile.
    if (turn !== latest.current) return;
    setFile({ path, name, url, facts });
    setError(problem);
    setReading(false);
  }

  return {
    file,
    error,
    isReading,
    take,
    async pick() {
      const { canceled, filePaths } = await kind.choose();
      const [path] = filePaths;
      if (!canceled && path) await take(path);
    },
    clear() {
      latest.current++;
      setFile(undefined);
      setError('');
      setReading(false);
    },
    takes: (path: string) => kind.extensions.some((end) => path.toLowerCase().endsWith(`.${end}`)),
  };
}

/** The media server lets this window load what the user picked or dropped. */
export async function localFileUrl(path: string, unavailable: string): Promise<string> {
  const server = await appBridge.file.getAssetServerUrl().catch(() => undefined);
  if (!server?.success || !server.data.baseUrl) throw new Error(unavailable);
  return `${server.data.baseUrl}/?path=${encodeURIComponent(path)}`;
}

/** Takes dropped files, each where it fits; answers what to say of one that fits nowhere. */
export function takeDropped(paths: readonly string[], pickers: readonly FilePicker<unknown>[]): string {
  let refused = '';
  for (const path of paths) {
    const picker = pickers.find(({ takes }) => takes(path));
    if (picker) void picker.take(path);
    else refused = t('tools.window.notTaken', { name: baseNameOf(path) });
  }
  return refused;
}
