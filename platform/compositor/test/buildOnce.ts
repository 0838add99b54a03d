import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buildCompositor } from '../build';

/** Builds the command line for a whole run of tests. */
export default async function buildOnce(): Promise<() => Promise<void>> {
  const folder = mkdtempSync(join(tmpdir(), 'compositor-'));
  process.env.TEST_COMPOSITOR = folder;
  await buildCompositor(folder);
  return () => rm(folder, { recursive: true, force: true });
}

/** Where it lies. Nothing there may be changed. */
export const builtCompositor = () => process.env.TEST_COMPOSITOR!;
