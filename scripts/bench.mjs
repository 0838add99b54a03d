// `npm run bench`: readies the machine and builds, as a start does, then measures.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { buildIfChanged } from './buildIfChanged.mjs';
import { root, setUp } from './setup.mjs';

setUp({ everything: true });
buildIfChanged();
const args = ['--import', './scripts/tsx.mjs', join(root, 'scripts/bench.ts'), ...process.argv.slice(2)];
process.exit(spawnSync(process.execPath, args, { cwd: root, stdio: 'inherit' }).status ?? 1);
