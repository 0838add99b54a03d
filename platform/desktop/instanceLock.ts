import { createHash } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

/** Systems cut the path of a socket off at about this length. */
const LONGEST_SOCKET_PATH = 100;
const ANSWER_MS = 5000;
const TAKEOVER_MS = 3000;
/** How long a start waits for one that is ending. */
const PLACE_MS = 30_000;
const TAKEN = 'taken\n';

export interface InstanceLock {
  release(): void;
}

/**
 * Lets one process at a time hold `folder`. Any other gets undefined, once the holder has taken `message`.
 * A holder that answers false is about to end: then the other waits for its place.
 */
export async function holdInstanceLock(
  folder: string,
  message: string[],
  onMessage: (message: string[]) => boolean,
): Promise<InstanceLock | undefined> {
  mkdirSync(folder, { recursive: true });
  const path = socketPath(folder);
  const takeover = join(folder, 'instance.takeover');
  const since = Date.now();
  for (;;) {
    const answer = await deliver(path, message);
    if (answer === 'taken' || Date.now() - since > PLACE_MS) return undefined;
    if (answer === 'leaving') {
      await sleep(100);
      continue;
    }
    // Nobody answers: a first start, or what a killed one left behind. One of us may clear it away.
    try {
      mkdirSync(takeover);
    } catch {
      if (Date.now() - since > TAKEOVER_MS) rmSync(takeover, { recursive: true, force: true });
      await sleep(30);
      continue;
    }
    try {
      if ((await deliver(path, message)) !== 'nobody') continue;
      if (process.platform !== 'win32') rmSync(path, { force: true });
      const server = await listen(path, onMessage);
      return { release: () => server.close() };
    } finally {
      rmSync(takeover, { recursive: true, force: true });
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

function deliver(path: string, message: string[]): Promise<'taken' | 'leaving' | 'nobody'> {
  return new Promise((resolve) => {
    const socket = connect(path);
    // Whoever takes the connection lives, even when it is too busy to answer.
    socket.setTimeout(ANSWER_MS, () => {
      resolve('taken');
      socket.destroy();
    });
    let isConnected = false;
    socket.on('connect', () => {
      isConnected = true;
      socket.write(`${JSON.stringify(message)}\n`);
    });
    socket.on('data', (answer) => {
      resolve(answer.toString() === TAKEN ? 'taken' : 'leaving');
      socket.destroy();
    });
    socket.on('error', () => {});
    socket.on('close', () => resolve(isConnected ? 'leaving' : 'nobody'));
  });
}

function listen(path: string, onMessage: (message: string[]) => boolean): Promise<Server> {
  const server = createServer((socket) => {
    let text = '';
    socket.on('error', () => {});
    socket.on('data', (chunk) => {
      text += chunk;
      if (!text.endsWith('\n')) return;
      socket.end(onMessage(JSON.parse(text)) ? TAKEN : 'leaving\n');
    });
  });
  return new Promise((resolve, reject) => {
    server.on('error', reject);
    server.listen(path, () => resolve(server.unref()));
  });
}
