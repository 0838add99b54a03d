// Also used by the scripts that run before anything is installed, so it uses nothing but Node.js.
import { createHash } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { homeFolder } from '../files/homeFolder.js';

/** Systems cut the path of a socket off at about this length. */
const LONGEST_SOCKET_PATH = 100;
const ANSWER_MS = 5000;
/** Answers to paid orders are waited for up to a minute. */
export const PLACE_MS = 90_000;

/** The home folder alone decides, so that a test with a home of its own never meets the user's data. */
export function dataFolder(name, environment = process.env) {
  const home = homeFolder(environment);
  if (process.platform === 'win32') {
    return join(environment.APPDATA ?? join(home, 'AppData', 'Roaming'), name);
  }
  return join(home, process.platform === 'darwin' ? 'Library/Application Support' : '.config', name);
}

export function socketPath(folder) {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const path = join(folder, 'instance.sock');
  if (Buffer.byteLength(path) <= LONGEST_SOCKET_PATH) return path;
  const short = join(tmpdir(), `instance-${process.getuid?.()}`);
  mkdirSync(short, { recursive: true, mode: 0o700 });
  return join(short, `${name}.sock`);
}

export function tellInstance(folder, message) {
  return new Promise((resolve) => {
    const socket = connect(socketPath(folder));
    // Whoever takes the connection lives, even when it is too busy to answer.
    socket.setTimeout(ANSWER_MS, () => {
      resolve('taken');
      socket.destroy();
    });
    socket.on('connect', () => socket.write(`${JSON.stringify(message)}\n`));
    socket.on('data', (answer) => {
      resolve(answer.toString().trim());
      socket.destroy();
    });
    socket.on('error', () => {});
    socket.on('close', () => resolve(undefined));
  });
}

export async function endInstance(folder, onWaiting) {
  const since = Date.now();
  for (let asked = 0; await tellInstance(folder, ['--quit']); asked++) {
    if (asked === 0) onWaiting();
    if (Date.now() - since > PLACE_MS) return false;
    await sleep(100);
  }
  return true;
}
