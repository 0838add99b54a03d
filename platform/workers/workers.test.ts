/*
 * Tests clients and scans against real threads, and the end of a whole program against a real
 * child process. Small scripts written to a temporary folder play the worker in most cases, while
 * others run the program's own workers. Time limits are reached by advancing a faked clock. The
 * random number that a thread draws at its start, or for its answer, tells whether two answers
 * came from the same thread.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openDatabase } from '../database';
import { WorkerClient, WorkerScan } from '.';

// The limits pass when a test says so; the threads themselves run in real time.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => void vi.useRealTimers());

/**
 * One folder serves all tests of the file, so a script written under a name already used replaces
 * the earlier one.
 */
const folder = mkdtempSync(join(tmpdir(), 'workers-'));

/** A worker of the program itself, bundled from its source. */
const workerOf = (path: string) => new URL(`../../main/${path}.worker.ts`, import.meta.url);
const databaseReader = workerOf('maintenance/inspector/memoryDbRead');

/**
 * Each script gets the import line in front, so the code passed in can use `parentPort` and
 * `workerData` straight away. The ending .mjs makes Node.js read it as a module.
 */
function script(name: string, code: string): URL {
  const file = join(folder, `${name}.mjs`);
  writeFileSync(file, `import { parentPort, workerData } from 'node:worker_threads';\n${code}`);
  return pathToFileURL(file);
}

/** Answers "echo" with its thread's start, never answers "hang", refuses "fail" and dies of "die". */
const reader = script(
  'reader',
  `const started = Math.random();
   parentPort.on('message', ({ requestId, op, args }) => {
     if (op === 'die') process.exit(3);
     if (op === 'fail') parentPort.postMessage({ requestId, success: false, error: 'no such table' });
     if (op === 'echo') parentPort.postMessage({ requestId, success: true, data: [workerData.memoryDbPath, args, started] });
   });`,
);
/**
 * The data of an answer is the configured path, the arguments sent and the number drawn at the
 * thread's start.
 */
type Ops = Record<'echo' | 'hang' | 'fail' | 'die', { args: unknown; data: [string, unknown, number] }>;
const options = { script: reader, name: 'Test read' };

test('a request that takes too long fails alone, and a dead worker is replaced', async () => {
  const client = new WorkerClient<Ops>(options);
  await expect(client.run('echo', 1)).rejects.toThrow('Test read worker path is not configured');
  client.configure('/a.db');

  // The expectation is attached now but awaited only after the clock has moved: awaiting it here
  // would wait for a time limit that cannot pass by itself.
  const hanging = expect(client.run('hang', 1)).rejects.toThrow('Test read timed out (hang)');
  const [, , started] = await client.run('echo', 1);
  await expect(client.run('fail', 1)).rejects.toThrow('no such table');
  vi.advanceTimersByTime(60_000);
  await hanging;
  // The same start number as before: neither the timeout nor the refused request has cost the
  // client its thread.
  expect(await client.run('echo', 2)).toEqual(['/a.db', 2, started]);

  // This request would hang, but the death of the thread caused by the next one must reject it
  // too, long before its time limit.
  const others = expect(client.run('hang', 1)).rejects.toThrow('Test read worker exited with code 3');
  await expect(client.run('die', 1)).rejects.toThrow('Test read worker exited with code 3');
  await others;
  expect((await client.run('echo', 3))[2]).not.toBe(started);

  // A new path makes the client give up the thread that was started with the old one, so a request
  // still open there is rejected.
  const waiting = expect(client.run('hang', 1)).rejects.toThrow('Test read worker shut down');
  await client.run('echo', 1);
  client.configure('/b.db');
  await waiting;
  expect((await client.run('echo', 4))[0]).toBe('/b.db');
  client.shutdown();
});

test('a worker that answers one by one is replaced when a request takes too long', async () => {
  const client = new WorkerClient<Ops>({ ...options, restartsAfterTimeout: true });
  client.configure('/a.db');
  const first = expect(client.run('hang', 1)).rejects.toThrow('Test read timed out (hang)');
  const [, , started] = await client.run('echo', 1);
  // Half of the wait: the first request stays open, and the second one starts 30 seconds later
  // than it.
  vi.advanceTimersByTime(30_000);
  const restarted = 'Test read worker restarted after timeout (hang)';
  const second = expect(client.run('hang', 2)).rejects.toThrow(restarted);
  await client.run('echo', 1);
  // The first request has now waited 60 seconds and times out. The second has waited only 30, so
  // it fails for another reason: the thread that held it is replaced.
  vi.advanceTimersByTime(30_000);
  await Promise.all([first, second]);
  expect((await client.run('echo', 1))[2]).not.toBe(started);
  client.shutdown();
});

test('a scan is shared while it runs, and ends one way only', async () => {
  const texts = { failed: 'Scan failed', timedOut: 'Scan timed out', exited: 'Scan worker exited' };
  const scan = (name: string, code: string) =>
    new WorkerScan<number, number>({ script: script(name, code), texts });

  // The random part makes each run's answer its own. Two equal answers therefore come from one
  // run, and the argument 5 of the second call was not used.
  const good = scan('good', 'parentPort.postMessage({ success: true, data: workerData + Math.random() });');
  const [first, second] = await Promise.all([good.run(1), good.run(5)]);
  expect(second).toBe(first);
  expect(await good.run(1)).not.toBe(first);

  // A success without data counts as a failure.
  await expect(scan('empty', 'parentPort.postMessage({ success: true });').run(1)).rejects.toThrow(
    'Scan failed',
  );
  await expect(scan('dead', 'process.exit(2)').run(1)).rejects.toThrow('Scan worker exited with code 2');
  const slow = expect(scan('slow', 'setInterval(() => {}, 1000)').run(1)).rejects.toThrow('Scan timed out');
  // The timer of the limit is set only once the scan is under way. Time advanced before that would
  // not count towards it, and the scan would never end.
  await vi.waitFor(() => expect(vi.getTimerCount()).toBe(1));
  vi.advanceTimersByTime(120_000);
  await slow;
});

test('the cache of the renderer is measured in a thread', async () => {
  const texts = { failed: 'Scan failed', timedOut: 'Scan timed out', exited: 'Scan worker exited' };
  const cache = join(folder, 'films', 'p', '.zeravurarus');
  mkdirSync(cache, { recursive: true });
  writeFileSync(join(cache, 'frames'), '12345');
  const scan = new WorkerScan<{ projectsDir: string }, { totalBytes: number }>({
    script: workerOf('compositions/storage/zeravurarus-cache'),
    texts,
  });
  // The only file below the folder holds "12345", which is five bytes.
  expect(await scan.run({ projectsDir: join(folder, 'films') })).toMatchObject({ totalBytes: 5 });
});

test('who asks a database that cannot be opened hears why, and is answered once it can', async () => {
  const file = join(folder, 'late.db');
  const client = new WorkerClient<{ executeQuery: { args: { sql: string }; data: { rows: unknown[] } } }>({
    script: databaseReader,
    name: 'Test read',
  });
  // Registered at once, so that the thread is ended even when an expectation below fails.
  onTestFinished(() => client.shutdown());
  client.configure(file);
  const ask = () => client.run('executeQuery', { sql: 'SELECT 1 AS one' });
  await expect(ask()).rejects.toThrow('unable to open database file');
  // Leaves a database at the path. The client is not configured again: its next request has to
  // succeed by itself.
  openDatabase(file).close();
  expect(await ask()).toMatchObject({ rows: [{ one: 1 }] });
});

test.each([
  ['finds more and more rows ends with its thread', 'SELECT i FROM n', 0],
  ['never finds a row does not keep the program from ending', 'SELECT MAX(i) FROM n', null],
])('a query that %s', async (_, select, exitCode) => {
  // The recursion counts up without end. Selecting `i` yields row after row, while `MAX(i)` would
  // have to see them all before its first. The text is put between single quotes in the program
  // below, so it must not contain any.
  const endless = `SELECT * FROM (WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n) ${select})`;
  // The program waits for a first small query, so the thread is up and the database open when the
  // endless one is sent. It asks to leave 200 ms later.
  const program = join(folder, 'program.ts');
  const source = (path: string) => JSON.stringify(join(import.meta.dirname, path));
  writeFileSync(
    program,
    `import { leaveEndingThreads, WorkerClient } from ${source('index.ts')};
    import { openDatabase } from ${source('../../platform/database/index.ts')};
    const file = ${JSON.stringify(join(folder, 'endless.db'))};
    openDatabase(file).close();
    const client = new WorkerClient({ script: new URL(${JSON.stringify(databaseReader.href)}), name: 'Test read' });
    client.configure(file);
    client.run('executeQuery', { sql: 'SELECT 1' }).then(() => {
      client.run('executeQuery', { sql: '${endless}' }).catch(() => undefined);
      setTimeout(() => leaveEndingThreads().then(() => process.exit()), 200);
    });`,
  );
  // A process of its own, because how it ends is what is tested, and one of the two cases is
  // killed.
  const child = spawn(process.execPath, ['--import', 'tsx', program], { stdio: 'inherit' });
  onTestFinished(() => void child.kill('SIGKILL'));
  // The event brings exit code and signal, one of which is null. A thread that ends in time leaves
  // code 0; one stuck in its query outlasts the second that `leaveEndingThreads` grants, and the
  // process goes by SIGKILL.
  expect(await once(child, 'exit')).toEqual([exitCode, exitCode === null ? 'SIGKILL' : null]);
});
