/*
 * Runs the lock with real sockets and lock files in temporary folders. The first test leaves a
 * dead process's socket in the way, races five starts for the lock, and then races three more
 * against a holder that is about to end. The second looks at the rights of the folder once the
 * lock is taken.
 */
import { execFileSync } from 'node:child_process';
import { chmodSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { holdInstanceLock } from './instanceLock';

test('of many starts at once one holds the lock, also after a killed one, and hears of the others', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'));
  // A process that is killed leaves its socket behind.
  const listen = `require('net').createServer().listen('${folder}/instance.sock', () => process.kill(process.pid, 9))`;
  expect(() => execFileSync(process.execPath, ['-e', listen], { stdio: 'ignore' })).toThrow();

  const heard: string[] = [];
  const starts = ['a', 'b', 'c', 'd', 'e'];
  // The push answers with the new length, so the callback is true and every loser gets undefined
  // after handing over its name.
  const locks = await Promise.all(
    starts.map((name) => holdInstanceLock(folder, [name], (message) => heard.push(...message) > 0)),
  );
  const holder = locks.findIndex(Boolean);
  expect(locks.filter(Boolean)).toHaveLength(1);
  expect(heard.sort()).toEqual(starts.filter((_, i) => i !== holder));
  locks[holder]!.release();

  // Started again while it is ending, the program waits and then runs, once.
  const ending = await holdInstanceLock(folder, [], () => {
    // Answering false makes a start try again every 100 ms, so this can run more than once before
    // the place is free.
    setTimeout(() => ending!.release(), 50);
    return false;
  });
  const next = await Promise.all(['a', 'b', 'c'].map((name) => holdInstanceLock(folder, [name], () => true)));
  expect(next.filter(Boolean)).toHaveLength(1);
  for (const lock of next) lock?.release();
  rmSync(folder, { recursive: true });
});

test.skipIf(process.platform === 'win32')('nobody else can hold the lock', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'lock-'));
  chmodSync(folder, 0o755);
  const lock = await holdInstanceLock(folder, [], () => true);
  // The folder was opened to 0o755 above, which would leave 0o055 here if taking the lock did not
  // narrow it.
  expect(statSync(folder).mode & 0o077).toBe(0);
  lock?.release();
  rmSync(folder, { recursive: true });
});
