import { tryParseJson } from '../../../common/json';
import type { SqlRow, SqlStatement, SqlValue } from '../../../platform/database';

/** How SQL declares a column ("TEXT NOT NULL"), what its cells mean, and what the copy calls it, where that differs. */
type Column<Value> = readonly [declaration: string, read: (cell: unknown) => Value, nameInCopy?: string];

type Columns<Entry> = { readonly [Field in keyof Entry]-?: Column<Entry[Field]> };

/**
 * A catalog that the hosted service publishes and of which a copy is kept in the memory database. Each column is named
 * once, by the field of an entry that it holds: `fontId` is "font_id" in both tables.
 */
export class HostedCatalog<Entry extends object> {
  /** In the hosted table. */
  readonly columns: readonly string[];
  /** Makes the table of the copy where it is missing. */
  readonly schema: string;
  private readonly fields: readonly {
    field: keyof Entry;
    hosted: string;
    kept: string;
    column: Column<unknown>;
  }[];

  constructor(
    private readonly table: string,
    columns: Columns<Entry>,
    /** Columns that only the copy has, as SQL declares them. */
    private readonly more: Readonly<Record<string, string>>,
  ) {
    this.fields = Object.entries<Column<unknown>>(columns).map(([field, column]) => {
      const hosted = field.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`);
      return { field: field as keyof Entry, hosted, kept: column[2] ?? hosted, column };
    });
    this.columns = this.fields.map(({ hosted }) => hosted);
    const declarations = [
      ...this.fields.map(({ kept, column: [declaration] }) => `${kept} ${declaration}`),
      ...Object.entries(more).map((parts) => parts.join(' ')),
    ];
    this.schema = `CREATE TABLE IF NOT EXISTS ${table} (\n  ${declarations.join(',\n  ')}\n);`;
  }

  /** An entry of a row of either table. */
  read(row: SqlRow): Entry {
    const cells = this.fields.map(({ field, hosted, kept, column: [, read] }) => [
      field,
      read(row[kept] ?? row[hosted]),
    ]);
    return Object.fromEntries(cells);
  }

  /** Writes an entry into the copy; `more` are the cells that only that has. One that is there already is refused. */
  insert(entry: Entry, more: Readonly<Record<string, SqlValue | undefined>>): SqlStatement {
    const cells = new Map<string, SqlValue | boolean | undefined>([
      ...this.fields.map(({ field, kept }) => [kept, toCell(entry[field])] as const),
      ...Object.keys(this.more).map((name) => [name, more[name]] as const),
    ]);
    const marks = Array(cells.size).fill('?').join(', ');
    const sql = `INSERT INTO ${this.table} (${[...cells.keys()].join(', ')}) VALUES (${marks})`;
    return { sql, args: [...cells.values()] };
  }

  /** The same; it takes the place of one that is there already. */
  put(entry: Entry, more: Readonly<Record<string, SqlValue | undefined>>): SqlStatement {
    const { sql, args } = this.insert(entry, more);
    return { sql: sql.replace('INSERT', 'INSERT OR REPLACE'), args };
  }
}

function toCell(value: unknown): SqlValue | boolean | undefined {
  return typeof value === 'object' && value !== null ? JSON.stringify(value) : (value as SqlValue);
}

// What cells mean. Lists and objects arrive as values from the service, and as JSON from the copy.

/** For entries whose schema says more. */
export const asItIs = (cell: unknown) => cell as never;
export const jsonOr = (fallback: unknown) => (cell: unknown) =>
  ((typeof cell === 'string' ? JSON.parse(cell) : cell) ?? fallback) as never;

export const textOr =
  <Fallback>(fallback: Fallback) =>
  (cell: unknown): string | Fallback =>
    cell === null || cell === undefined ? fallback : String(cell);
export const numberOr =
  <Fallback>(fallback: Fallback) =>
  (cell: unknown): number | Fallback => {
    const number = cell === null || cell === undefined || cell === '' ? Number.NaN : Number(cell);
    return Number.isFinite(number) ? number : fallback;
  };
/** A damaged list is an empty one. */
export function textList(cell: unknown): string[] {
  const list = typeof cell === 'string' ? tryParseJson(cell) : cell;
  return Array.isArray(list) ? list.filter((item) => typeof item === 'string') : [];
}
export const isOn = (cell: unknown): boolean => cell === true || cell === 1;
export const isNotOff = (cell: unknown): boolean => cell !== false && cell !== 0;
