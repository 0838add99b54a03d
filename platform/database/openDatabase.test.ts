import { mkdtempSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import SqliteDatabase from 'better-sqlite3';
import { expect, test } from 'vitest';
import { giveBackSpace } from './giveBackSpace';
import { escapeLike, openDatabase } from './openDatabase';

test('a failed transaction leaves nothing behind, and readers see only what was committed', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'database-')), 'memory.db');
  const writer = openDatabase(file);
  writer.script('CREATE TABLE note (id TEXT PRIMARY KEY, done INTEGER, text TEXT)');
  const reader = openDatabase(file, { readonly: true });
  const add = (id: string) =>
    writer.execute({ sql: 'INSERT INTO note VALUES (?, ?, ?)', args: [id, true, undefined] });

  expect(() =>
    writer.transaction(() => {
      add('a');
      add('a');
    }),
  ).toThrow(/UNIQUE/);
  expect(reader.execute('SELECT * FROM note').rows).toEqual([]);

  writer.transaction(() => void add('50%_off'));
  add('50 or more off');
  const like = {
    sql: "SELECT id, done, text FROM note WHERE id LIKE ? ESCAPE '\\'",
    args: [`${escapeLike('50%_')}%`],
  };
  expect(reader.execute(like).rows).toEqual([{ id: '50%_off', done: 1, text: null }]);
  expect(() => reader.execute('DELETE FROM note')).toThrow(/readonly/);
});

test('a transaction that reads first is not overtaken by another writer', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'database-')), 'memory.db');
  const database = openDatabase(file);
  database.script('CREATE TABLE note (id TEXT)');
  const other = new SqliteDatabase(file, { timeout: 0 });
  const add = "INSERT INTO note VALUES ('a')";
  database.transaction(() => {
    database.execute('SELECT * FROM note');
    expect(() => other.exec(add)).toThrow('database is locked');
    database.execute(add);
  });
  other.exec(add);
  expect(database.execute('SELECT * FROM note').rows).toHaveLength(2);
});

test.each([['new'], ['older']])(
  'the disk gets back what rows of a %s file took, while others write',
  async (age) => {
    const file = join(mkdtempSync(join(tmpdir(), 'database-')), 'memory.db');
    if (age === 'older') new SqliteDatabase(file).exec('CREATE TABLE first (id)').close();
    const database = openDatabase(file);
    database.script('CREATE TABLE note (text TEXT)');
    const add = { sql: 'INSERT INTO note VALUES (?)', args: ['x'.repeat(10_000_000)] };
    database.execute(add);
    database.execute('DELETE FROM note');
    const given = giveBackSpace(database, file);
    database.execute({ ...add, args: ['kept'] });
    await given;
    expect(statSync(file).size).toBeLessThan(100_000);
    expect(database.execute('SELECT * FROM note').rows).toEqual([{ text: 'kept' }]);
    expect(database.execute('PRAGMA auto_vacuum').rows).toEqual([{ auto_vacuum: 2 }]);
  },
);
