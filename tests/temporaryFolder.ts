import { mkdtempSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Everything that tests put into temporary folders lies in one, which goes with the run. */
export default function useOneTemporaryFolder(): () => Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'tests-'));
  for (const name of ['TMPDIR', 'TEMP', 'TMP']) process.env[name] = folder;
  // The last browser may still be writing. What it leaves is no failure of the tests.
  return () => rm(folder, { recursive: true, force: true }).catch(() => {});
}
