// `npm run doubles`: readies the machine and builds, as a start does, then opens the studio on played services.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildIfChanged } from './buildIfChanged.mjs';
import { root, setUp } from './setup.mjs';

setUp();
buildIfChanged();

const args = ['--import', './scripts/tsx.mjs', join(root, 'tests/doubles/run.ts')];
const program = spawn(process.execPath, args, { cwd: root, stdio: 'inherit' });
// Ctrl+C reaches both; this one stays until the other has cleared away.
process.on('SIGINT', () => undefined);
process.on('SIGTERM', () => program.kill('SIGTERM'));
program.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
