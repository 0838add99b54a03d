// `npm start`: readies the machine, builds what changed, opens the program.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { buildIfChanged } from './buildIfChanged.mjs';
import { root, setUp } from './setup.mjs';

setUp();
buildIfChanged();

const program = spawn(process.execPath, [join(root, 'dist/main/start.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM']) {
  // On Windows Ctrl+C reaches both, and a signal from here would cut the other off while it saves.
  process.on(signal, () => process.platform === 'win32' || program.kill(signal));
}
program.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
