import { cp } from 'node:fs/promises';
import { join } from 'node:path';
import { app } from '../../../platform/desktop';

/** The starting files of a composition workspace, as they ship with the program. */
export function compositionTemplateFolder(): string {
  return join(app.folder('resources'), 'composition-template');
}

/** Copies the template into a workspace, over the files that are there or, with `keepExisting`, beside them. */
export async function copyCompositionTemplate(
  target: string,
  options: { keepExisting?: boolean; source?: string } = {},
): Promise<void> {
  const source = options.source ?? compositionTemplateFolder();
  try {
    await cp(source, target, { recursive: true, dereference: true, force: !options.keepExisting });
  } catch (error) {
    const { code, path } = error as NodeJS.ErrnoException;
    if (code !== 'ENOENT' || path !== source) throw error;
    throw new Error(`Zeravuraru template directory not found: ${source}`);
  }
}
