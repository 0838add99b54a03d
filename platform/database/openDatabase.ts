import SqliteDatabase from 'better-sqlite3';

export type SqlValue = string | number | bigint | null | Uint8Array;
export type SqlRow = Record<string, unknown>;

export interface SqlStatement {
  sql: string;
  args?: readonly (SqlValue | boolean | undefined)[];
}

export interface SqlResult<Row = SqlRow> {
  /** Names as the statement gives them, also when it finds no row. */
  columns: string[];
  rows: Row[];
  rowsAffected: number;
  /** The reader had enough before the last row. */
  hasMore?: boolean;
}

/** Reads rows one by one: a worker thread can then be ended within a query that finds too much. */
export interface RowReader {
  /** May make cells smaller. */
  readCell(cell: unknown): unknown;
  /** Asked before each row, with the number of those read. */
  hasEnough?(rows: number): boolean;
}

/** One synchronous connection to a SQLite file. */
export interface Database {
  /** Runs one statement. Missing arguments are stored as NULL, booleans as 0 and 1. */
  execute<Row = SqlRow>(statement: string | SqlStatement, reader?: RowReader): SqlResult<Row>;
  /** Runs several statements without arguments, for schemas. */
  script(sql: string): void;
  /** All or nothing. `work` must not be asynchronous: nothing else may run while the transaction is open. */
  transaction<Result>(work: () => Result extends Promise<unknown> ? never : Result): Result;
  close(): void;
}

/** Opens `file` (":memory:" for a private one). Readers in worker threads open it with `readonly`. */
export function openDatabase(file: string, options: { readonly?: boolean } = {}): Database {
  const connection = new SqliteDatabase(file, { readonly: options.readonly ?? false, timeout: 5000 });
  try {
    if (!options.readonly) {
      // Only a file without any page takes it, and the next line writes the first. Any other it would write to, which a
      // full disk refuses.
      if (connection.pragma('page_count', { simple: true }) === 0) {
        connection.pragma('auto_vacuum = INCREMENTAL');
      }
      connection.pragma('journal_mode = WAL');
      connection.pragma('synchronous = NORMAL');
    }
    connection.pragma('foreign_keys = ON');
  } catch (error) {
    // Some systems let nobody move a file that is open.
    connection.close();
    throw error;
  }

  const prepared = new Map<string, SqliteDatabase.Statement>();
  function prepare(sql: string): SqliteDatabase.Statement {
    const known = prepared.get(sql);
    if (known) return known;
    const statement = connection.prepare(sql);
    // Statements with inlined values would otherwise grow the table for ever.
    if (prepared.size >= 500) prepared.delete(prepared.keys().next().value!);
    prepared.set(sql, statement);
    return statement;
  }

  return {
    execute<Row>(statement: string | SqlStatement, reader?: RowReader): SqlResult<Row> {
      const { sql, args = [] } = typeof statement === 'string' ? { sql: statement } : statement;
      const query = prepare(sql);
      const values = args.map(toSqlValue);
      if (!query.reader) return { columns: [], rows: [], rowsAffected: query.run(values).changes };
      const columns = query.columns().map(({ name }) => name);
      if (!reader) {
        const cells = query.raw().all(values) as unknown[][];
        return { columns, rows: toRows(cells, columns) as Row[], rowsAffected: 0 };
      }
      const { cells, hasMore } = readSome(query.raw().iterate(values) as Iterable<unknown[]>, reader);
      const names = numberDoubles(columns);
      return { columns: names, rows: toRows(cells, names) as Row[], rowsAffected: 0, hasMore };
    },
    script: (sql) => void connection.exec(sql),
    // One that reads first would fail at its first write, without waiting, while anybody else writes.
    transaction: (work) => connection.transaction(work as () => unknown).immediate() as never,
    close: () => void connection.close(),
  };
}

/** Whether a failure says that the file is no database, or not a whole one. */
export function isDamage(error: unknown): boolean {
  return /^SQLITE_(NOTADB|CORRUPT)/.test(String((error as { code?: unknown })?.code));
}

/** Whether something found no room, in a database or beside it: tried again later, it may succeed. */
export function isDiskFull(error: unknown): boolean {
  return /^(SQLITE_FULL|SQLITE_IOERR|ENOSPC|EDQUOT)/.test(
    String((error as { code?: unknown } | undefined)?.code),
  );
}

function readSome(rows: Iterable<unknown[]>, { readCell, hasEnough }: RowReader) {
  const cells: unknown[][] = [];
  for (const row of rows) {
    if (hasEnough?.(cells.length)) return { cells, hasMore: true };
    cells.push(row.map((cell) => readCell(cell)));
  }
  return { cells, hasMore: false };
}

/** Who reads whatever is asked may get two columns of one name: "id", "id:1". */
function numberDoubles(names: readonly string[]): string[] {
  const seen = new Map<string, number>();
  return names.map((name) => {
    const times = seen.get(name) ?? 0;
    seen.set(name, times + 1);
    return times > 0 ? `${name}:${times}` : name;
  });
}

/** For thousands of rows this is much quicker than the objects that the package makes. */
function toRows(rows: unknown[][], names: string[]): SqlRow[] {
  return rows.map((cells) => {
    const row: SqlRow = {};
    for (let index = 0; index < names.length; index++) row[names[index]!] = cells[index];
    return row;
  });
}

function toSqlValue(value: SqlValue | boolean | undefined): SqlValue {
  return typeof value === 'boolean' ? Number(value) : (value ?? null);
}

/** Escapes `%`, `_` and `\` for a pattern used as `LIKE ? ESCAPE '\'`. */
export function escapeLike(text: string): string {
  return text.replace(/[\\%_]/g, (sign) => `\\${sign}`);
}
