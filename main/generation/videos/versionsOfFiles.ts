import { stat } from 'node:fs/promises';

/** Tells a file from what lay there under the same name before: an order for the one does not stand for the other. */
export function versionsOfFiles(paths: readonly string[]): Promise<string[]> {
  return Promise.all(
    paths.map(async (path) => {
      const { size, mtimeMs } = await stat(path);
      return `${size} bytes of ${mtimeMs}`;
    }),
  );
}
