import { createHash } from 'node:crypto';
import { chmodSync, mkdirSync, rmSync } from 'node:fs';
import { connect, createServer, type Server } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import SqliteDatabase from 'better-sqlite3';

/** Systems cut the path of a socket off at about this length. */
const LONGEST_SOCKET_PATH = 100;
const ANSWER_MS = 5000;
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
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  keepToUser(folder);
  const path = socketPath(folder);
  const since = Date.now();
  for (;;) {
    const unlock = lockFile(join(folder, 'instance.lock'));
    if (unlock) {
      // A killed holder leaves its socket behind.
      if (process.platform !== 'win32') rmSync(path, { force: true });
      const server = await listen(path, onMessage);
      return {
        release: () => {
          server.close();
          unlock();
        },
      };
    }
    // A holder that is just starting or ending does not listen.
    const isTaken = await deliver(path, message);
    if (isTaken || Date.now() - since > PLACE_MS) return undefined;
    await sleep(100);
  }
}

/** Who may read the lock's file may also lock it, and then the program would never start. */
function keepToUser(folder: string): void {
  try {
    chmodSync(folder, 0o700);
  } catch {
    // A disk without rights, or a folder that somebody else lends.
  }
}

/**
 * The system takes the lock back when its holder ends, however that happens. Node.js itself cannot lock a file; an
 * open transaction does. Answers the way to unlock, or nothing while another holds it.
 */
function lockFile(file: string): (() => void) | undefined {
  const database = new SqliteDatabase(file, { timeout: 0 });
  try {
    // Nothing is ever written: a full disk must not keep the program from starting.
    database.pragma('journal_mode = MEMORY');
    database.exec('BEGIN EXCLUSIVE');
    return () => database.close();
  } catch (error) {
    database.close();
    if ((error as { code?: string }).code === 'SQLITE_BUSY') return undefined;
    throw error;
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

/** True when the holder has taken the message. */
function deliver(path: string, message: string[]): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(path);
    // Whoever takes the connection lives, even when it is too busy to answer.
    socket.setTimeout(ANSWER_MS, () => {
      resolve(true);
      socket.destroy();
    });
    socket.on('connect', () => socket.write(`${JSON.stringify(message)}\n`));
    socket.on('data', (answer) => {
      resolve(answer.toString() === TAKEN);
      socket.destroy();
    });
    socket.on('error', () => {});
    socket.on('close', () => resolve(false));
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
