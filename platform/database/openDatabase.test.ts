/*
 * Exercises the SQLite layer with several connections at once: rollback, locking, deletion in
 * steps, and the return of free space. Most tests use real files, since a second connection must
 * see the same data and file sizes are measured. Where timing or a full disk matters, a copy of
 * the connection object with replaced methods interferes at a chosen moment, while the real
 * connection still does the work.
 */
import { mkdtempSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import SqliteDatabase from 'better-sqlite3';
import { expect, test } from 'vitest';
import { deleteRows } from './deleteRows';
import { giveBackSpace, sizeWhenRewritten, writeCompactCopy } from './giveBackSpace';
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
      // The second insert breaks the primary key, and the first must vanish with it.
      add('a');
    }),
  ).toThrow(/UNIQUE/);
  expect(reader.execute('SELECT * FROM note').rows).toEqual([]);

  writer.transaction(() => void add('50%_off'));
  add('50 or more off');
  // The pattern becomes `50\%\_%`. Unescaped, `50%_%` would also find "50 or more off".
  const like = {
    sql: "SELECT id, done, text FROM note WHERE id LIKE ? ESCAPE '\\'",
    args: [`${escapeLike('50%_')}%`],
  };
  // The row went in with `true` and `undefined`, which are stored as 1 and NULL.
  expect(reader.execute(like).rows).toEqual([{ id: '50%_off', done: 1, text: null }]);
  expect(() => reader.execute('DELETE FROM note')).toThrow(/readonly/);
});

test('a transaction that reads first is not overtaken by another writer', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'database-')), 'memory.db');
  const database = openDatabase(file);
  database.script('CREATE TABLE note (id TEXT)');
  // Without a timeout it fails at once. Both connections share this thread, so waiting for the
  // lock could not help.
  const other = new SqliteDatabase(file, { timeout: 0 });
  const add = "INSERT INTO note VALUES ('a')";
  database.transaction(() => {
    database.execute('SELECT * FROM note');
    // Nothing has been written yet, but the transaction began as an immediate one and holds the
    // write lock already.
    expect(() => other.exec(add)).toThrow('database is locked');
    database.execute(add);
  });
  other.exec(add);
  expect(database.execute('SELECT * FROM note').rows).toHaveLength(2);
});

test('many rows go, and their room with them, while another connection writes', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'database-')), 'memory.db');
  const [database, other] = [openDatabase(file), openDatabase(file)];
  // Each text has 10,000 characters, so the table takes about 10 MB.
  database.script(`CREATE TABLE note (text TEXT, old INTEGER);
    WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1000)
    INSERT INTO note SELECT hex(zeroblob(5000)), 1 FROM n`);
  // Row 500 is replaced by a new one under the same number after the ids were collected. Its `old`
  // is NULL, so the condition, asked again at the delete, spares it: 999 go, not 1000.
  let overtake = () =>
    other.script("DELETE FROM note WHERE rowid = 500; INSERT INTO note (rowid, text) VALUES (500, 'kept')");
  const transaction: typeof database.transaction = (work) => {
    overtake();
    overtake = () => undefined;
    return database.transaction(work);
  };
  const where = { sql: 'old = ?', args: [1] };
  expect(await deleteRows({ ...database, transaction }, 'note', where)).toBe(999);
  const reader = openDatabase(file, { readonly: true });
  reader.script('BEGIN');
  // BEGIN alone takes no snapshot; this first read does. Until the COMMIT it keeps the log from
  // being emptied, so `giveBackSpace` has to try again.
  reader.execute('SELECT COUNT(*) FROM note');
  setTimeout(() => reader.script('COMMIT'), 100);
  const giving = giveBackSpace(database);
  // The call above has run only up to its first pause, so this write falls into the middle of the
  // work.
  other.script("INSERT INTO note (text) VALUES ('kept too')");
  await giving;
  expect(statSync(`${file}-wal`).size).toBe(0);
  expect(statSync(file).size).toBeLessThan(100_000);
  expect(database.execute('SELECT text FROM note').rows).toEqual([{ text: 'kept' }, { text: 'kept too' }]);
});

test('a file of an older version gives back its room when it is written anew', async () => {
  const file = join(mkdtempSync(join(tmpdir(), 'database-')), 'memory.db');
  // Made by the package itself, the file has pages but no incremental vacuum, and `openDatabase`
  // leaves that as it is.
  new SqliteDatabase(file).exec('CREATE TABLE note (text TEXT)').close();
  const database = openDatabase(file);
  database.script("INSERT INTO note VALUES (hex(zeroblob(5000000))), ('kept')");
  // Hardly any page is free yet, far from the tenth that makes rewriting worthwhile.
  expect(sizeWhenRewritten(database)).toBeUndefined();
  database.script('DELETE FROM note WHERE rowid = 1');
  await giveBackSpace(database);
  expect(sizeWhenRewritten(database)).toBeLessThan(100_000);
  writeCompactCopy(file, `${file}.copy`);
  expect(statSync(`${file}.copy`).size).toBeLessThan(100_000);
  const copy = openDatabase(`${file}.copy`);
  expect(copy.execute('SELECT * FROM note').rows).toEqual([{ text: 'kept' }]);
  expect(sizeWhenRewritten(copy)).toBeUndefined();
});

test('on a full disk rows go in smaller and smaller steps, each once', async () => {
  const database = openDatabase(':memory:');
  database.script('CREATE TABLE logs (text TEXT)');
  for (let count = 0; count < 500; count++) database.script("INSERT INTO logs VALUES ('x')");
  // More than three deletes in one transaction count as a full disk. If 200 fit into the time, the
  // second failure lowers the limit to 20 and the next to 2, which goes through.
  let [steps, room] = [0, 3];
  const full: typeof database = {
    ...database,
    execute(statement) {
      if (typeof statement === 'object' && statement.sql.startsWith('DELETE')) steps++;
      return database.execute(statement) as never;
    },
    transaction: (work) =>
      database.transaction(() => {
        steps = 0;
        const result = work();
        // Thrown inside the real transaction, it rolls the deletes back. The code is what marks it
        // as a full disk and has it tried again.
        if (steps > room) throw Object.assign(new Error('full'), { code: 'SQLITE_FULL' });
        return result;
      }) as never,
  };
  // An exact count shows that the position and the sum were both set back after each rollback.
  expect(await deleteRows(full, 'logs', { sql: 'rowid <= 480' })).toBe(480);
  expect(database.execute('SELECT count(*) AS left FROM logs').rows).toEqual([{ left: 20 }]);
  // Now even a single delete finds no room, so the error comes out after the steps have shrunk to
  // one.
  room = 0;
  await expect(deleteRows(full, 'logs', { sql: 'TRUE' })).rejects.toThrow('full');
  expect(database.execute('SELECT count(*) AS left FROM logs').rows).toEqual([{ left: 20 }]);
});
