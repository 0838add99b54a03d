/*
 * Runs the memory database against real files in a temporary home folder: upgrading an older one,
 * opening and closing the shared connection, emptying the log, rewriting, and replacing a damaged
 * file. The tests share that folder, so their order matters: the shared-connection test makes
 * .tessaloom itself and must come before the others that put something there.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import SqliteDatabase from 'better-sqlite3';
import { expect, test, vi } from 'vitest';
import { openDatabase } from '../../platform/database';
import { seedWorkspaceInstructionFiles } from '../instructions';
import { keepLogShort, memory, memoryDbClient, openMemoryDatabase, startMemoryDatabase } from '.';
import { rewriteDatabase } from './rewriteDatabase';

const home = mkdtempSync(join(tmpdir(), 'memory-'));
// The imports above have already run by now, so this works only because the user folder is looked
// up when the database starts, not when a module loads.
vi.stubEnv('HOME', home);

test('an older database gains what it lacks and loses its impossible steps', () => {
  const file = join(home, 'older.db');
  const older = openDatabase(file);
  // The table lacks proof_json. Step r:a is running although it has an end, so opening must turn
  // it into an error; r:b has no end and has to stay as it is.
  older.script(`
    CREATE TABLE supervisor_run_steps (id TEXT PRIMARY KEY, run_id TEXT NOT NULL, project_id TEXT NOT NULL,
      agent_id TEXT NOT NULL, status TEXT NOT NULL, created_at TEXT NOT NULL, completed_at TEXT, error TEXT);
    INSERT INTO supervisor_run_steps VALUES ('r:a', 'r', 'p', 'a', 'running', '2024', '2024', NULL),
      ('r:b', 'r', 'p', 'b', 'running', '2024', NULL, NULL);`);
  older.close();

  const database = openMemoryDatabase(file);
  expect(database.execute('SELECT id, status, error, proof_json FROM supervisor_run_steps').rows).toEqual([
    { id: 'r:a', status: 'error', error: 'invalid_running_terminal_state', proof_json: null },
    { id: 'r:b', status: 'running', error: null, proof_json: null },
  ]);
  database.close();
  // Adding the missing columns must also pass when they are already there.
  openMemoryDatabase(file).close();
});

test('the shared connection lives in the user folder from start to stop, and holds what agents remember', async () => {
  // Made beforehand with wider rights, so that the check below shows the start narrowing a folder
  // that already exists.
  mkdirSync(join(home, '.tessaloom'), { mode: 0o755 });
  const stop = startMemoryDatabase();
  // Other users of the machine see nothing of it.
  expect(statSync(join(home, '.tessaloom')).mode & 0o777).toBe(0o700);
  expect(memoryDbClient.execute('SELECT * FROM chat_sessions').rows).toEqual([]);
  expect(readdirSync(join(home, '.tessaloom'))).toContain('memory.db');
  memory.storage.addMessage({ threadId: 'p/topic', resourceId: 'p', role: 'user', content: 'hello' });
  expect(await memory.listThreads({ resourceId: 'p' })).toMatchObject([{ id: 'p/topic' }]);
  stop();
  // The export still points to the old connection after the stop, so a late caller gets an error
  // instead of an empty result.
  expect(() => memoryDbClient.execute('SELECT 1')).toThrow('not open');
});

test('what was written moves from the log into the file while the program goes on', async () => {
  const file = join(home, 'log.db');
  const database = openMemoryDatabase(file);
  // The write has to follow this call: the count of changes taken here is the baseline, and the
  // timer gives the thread no work until the count differs.
  const stop = keepLogShort(database, file, 20);
  database.script("CREATE TABLE said (text TEXT); INSERT INTO said VALUES ('a word to keep')");
  // The connection is still open, so the text cannot have come here through the checkpoint that
  // SQLite makes when the last connection closes.
  await vi.waitFor(() => expect(readFileSync(file).includes('a word to keep')).toBe(true));
  stop();
  database.close();
});

test('a database of an older version is written anew, or stays as it is', async () => {
  const file = join(home, 'large.db');
  new SqliteDatabase(file).exec('CREATE TABLE said (text TEXT)').close();
  const database = openMemoryDatabase(file);
  // In hex the 5,000,000 zero bytes become 10,000,000 characters. Deleting that row leaves its
  // pages free inside the file, so the size stays above the limit until the file is rewritten.
  database.script(
    "INSERT INTO said VALUES (hex(zeroblob(5000000))), ('kept'); DELETE FROM said WHERE rowid = 1",
  );
  const before = () => statSync(file).size > 5_000_000;
  // Somebody still uses it.
  await rewriteDatabase(file, 100, new AbortController().signal);
  expect(before()).toBe(true);
  database.close();
  // First a signal that is aborted from the start, then a size whose double no disk has free:
  // either must leave the file alone.
  await rewriteDatabase(file, 100, AbortSignal.abort());
  await rewriteDatabase(file, Number.MAX_SAFE_INTEGER, new AbortController().signal);
  expect(before()).toBe(true);
  await rewriteDatabase(file, 100, new AbortController().signal);
  expect(before()).toBe(false);
  expect(openDatabase(file).execute('SELECT * FROM said').rows).toEqual([{ text: 'kept' }]);
  expect(readdirSync(home).filter((name) => name.endsWith('.compact'))).toEqual([]);
});

test('a damaged database is kept aside, and the program starts with a new one', () => {
  const folder = join(home, '.tessaloom');
  startMemoryDatabase()();
  const whole = readFileSync(join(folder, 'memory.db'));
  // One file that is no database at all, and a real one cut off after 20,000 bytes, whose
  // beginning still looks right.
  for (const damaged of [Buffer.from('no database'.repeat(500)), whole.subarray(0, 20_000)]) {
    writeFileSync(join(folder, 'memory.db'), damaged);
    startMemoryDatabase()();
    const kept = readdirSync(folder).filter((name) => /^memory\.db\.broken-\d+$/.test(name));
    // The second round finds the file kept by the first as well, so the damaged bytes are looked
    // for among all of them.
    expect(kept.map((name) => readFileSync(join(folder, name)))).toContainEqual(damaged);
    expect(readFileSync(join(folder, 'memory.db'))).toHaveLength(whole.length);
  }
});

test('instruction files are written once and then belong to the user', async () => {
  const folder = join(home, '.tessaloom', 'projects');
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'SOUL.md'), 'mine');
  await seedWorkspaceInstructionFiles();
  expect(readdirSync(folder).sort()).toEqual(['AGENTS.md', 'SOUL.md', 'USER.md']);
  expect(readFileSync(join(folder, 'SOUL.md'), 'utf8')).toBe('mine');

  // Only a missing file is written, so deleting one is how a user gets the default text back.
  rmSync(join(folder, 'SOUL.md'));
  await seedWorkspaceInstructionFiles();
  expect(readFileSync(join(folder, 'SOUL.md'), 'utf8')).toMatch(
    /^# Agent Identity\n\n> .*(人设|persona).*\n\nYou are/,
  );
});
