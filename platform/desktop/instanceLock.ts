import { chmodSync, mkdirSync, rmSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import SqliteDatabase from 'better-sqlite3';
import { CannotStart } from './App';
import { PLACE_MS, socketPath, tellInstance } from './instanceSocket';

export interface InstanceLock {
  release(): void;
}

/**
 * Lets one process at a time hold `folder`. Any other gets undefined, once the holder has taken `message`.
 * A holder that answers false is about to end: then the other says so by `onWaiting`, and waits for its place.
 */
export async function holdInstanceLock(
  folder: string,
  message: string[],
  onMessage: (message: string[]) => boolean,
  onWaiting = () => {},
): Promise<InstanceLock | undefined> {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  keepToUser(folder);
  const path = socketPath(folder);
  const since = Date.now();
  let isWaiting = false;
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
    const answer = await tellInstance(folder, message);
    if (answer === 'taken') return undefined;
    if (answer === 'leaving' && !isWaiting) onWaiting();
    isWaiting ||= answer === 'leaving';
    if (Date.now() - since > PLACE_MS) {
      throw new CannotStart('The program that is running has not ended yet. Start again when it has.');
    }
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

function listen(path: string, onMessage: (message: string[]) => boolean): Promise<Server> {
  const server = createServer((socket) => {
    let text = '';
    socket.on('error', () => {});
    socket.on('data', (chunk) => {
      text += chunk;
      if (!text.endsWith('\n')) return;
      socket.end(onMessage(JSON.parse(text)) ? 'taken\n' : 'leaving\n');
    });
  });
  return new Promise((resolve, reject) => {
    server.on('error', reject);
    server.listen(path, () => resolve(server.unref()));
  });
}
