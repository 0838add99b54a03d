// `npm start`: readies the machine, builds what changed, opens the program.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { APP_NAME, ENDS_FIRST } from '../main/identity.js';
import { dataFolder, endInstance, tellInstance } from '../platform/desktop/instanceSocket.js';
import { buildIfChanged, isBuilt } from './buildIfChanged.mjs';
import { root, setUp } from './setup.mjs';

const args = process.argv.slice(2);
const data = dataFolder(APP_NAME);
if (args.includes('--quit')) {
  await tellInstance(data, args);
  process.exit();
}

// The packages and pages of a running program must not be replaced under it.
if (!isBuilt() && !(await endInstance(data, () => console.log(ENDS_FIRST)))) {
  console.error(
    `The ${APP_NAME} that is running has not ended, and nothing was replaced. Start again when it has.`,
  );
  process.exit(1);
}
setUp();
buildIfChanged();

const program = spawn(process.execPath, [join(root, 'dist/main/start.js'), ...args], {
  stdio: 'inherit',
});
for (const signal of ['SIGINT', 'SIGTERM']) {
  // On Windows Ctrl+C reaches both, and a signal from here would cut the other off while it saves.
  process.on(signal, () => process.platform === 'win32' || program.kill(signal));
}
program.on('exit', (code, signal) => process.exit(code ?? (signal ? 1 : 0)));
