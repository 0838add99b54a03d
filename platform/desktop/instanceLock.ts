import { createHash } from 'node:crypto';
import { mkdirSync, rmdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** Systems cut the path of a socket off at about this length. */
const LONGEST_SOCKET_PATH = 100;
const ANSWER_MS = 5000;
const TAKEOVER_MS = 3000;

export interface InstanceLock {
  release(): void;
}

/**
 * Lets one process at a time hold `folder`. Any other gets undefined, after the holder has taken `message`.
 */
export async function holdInstanceLock(
  folder: string,
  message: string[],
  onMessage: (message: string[]) => void,
): Promise<InstanceLock | undefined> {
  mkdirSync(folder, { recursive: true });
  const path = socketPath(folder);
  const takeover = join(folder, 'instance.takeover');
  const since = Date.now();
  for (;;) {
    if (await deliver(path, message)) return undefined;
    // Nobody answers: a first start, or what a killed one left behind. One of us may clear it away.
    try {
      mkdirSync(takeover);
    } catch {
      if (Date.now() - since > TAKEOVER_MS) rmSync(takeover, { recursive: true, force: true });
      await sleep(30);
      continue;
    }
    try {
      if (await deliver(path, message)) return undefined;
      if (process.platform !== 'win32') rmSync(path, { force: true });
      const server = await listen(path, onMessage);
      return { release: () => server.close() };
    } finally {
      rmdirSync(takeover);
    }
  }
}

function socketPath(folder: string): string {
  const name = createHash('sha256').update(folder).digest('hex').slice(0, 16);
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`;
  const path = join(folder, 'instance.sock');
  if (Buffer.byteLength(path) <= LONGEST_SOCKET_PATH) return path;
  const short = join(tmpdir(), `instance-${process.getuid?.()}`);
  mkdirSync(short, { recursive: true, mode: 0o700 });
  return join(short, `${name}.sock`);
}

/** True when a running instance has taken the message. */
function deliver(path: string, message: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path);
    socket.setTimeout(ANSWER_MS, () => socket.destroy());
    socket.on('connect', () => socket.write(`${JSON.stringify(message)}\n`));
    socket.on('data', () => {
      resolve(true);
      socket.destroy();
    });
    socket.on('error', () => resolve(false));
    socket.on('close', () => resolve(false));
  });
}

function listen(path: string, onMessage: (message: string[]) => void): Promise<Server> {
  const server = createServer((socket) => {
    let text = '';
    socket.on('error', () => {});
    socket.on('data', (chunk) => {
      text += chunk;
      if (!text.endsWith('\n')) return;
      socket.end('taken\n');
      try {
        onMessage(JSON.parse(text));
      } catch {} // not one of ours
    });
  });
  return new Promise((resolve, reject) => {
    server.on('error', reject);
    server.listen(path, () => resolve(server.unref()));
  });
}
