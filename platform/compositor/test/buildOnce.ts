import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildCompositor } from '../build';

/** Builds the command line for a whole run of tests, unless whoever starts them has it already. */
export default async function buildOnce(): Promise<(() => Promise<void>) | undefined> {
  if (process.env.TEST_COMPOSITOR) return undefined;
  const folder = mkdtempSync(join(tmpdir(), 'compositor-'));
  process.env.TEST_COMPOSITOR = folder;
  await buildCompositor(folder);
  return () => rm(folder, { recursive: true, force: true });
}

/** Where it lies. Nothing there may be changed. */
export const builtCompositor = () => process.env.TEST_COMPOSITOR!;
