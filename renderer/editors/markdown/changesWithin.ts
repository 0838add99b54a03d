import { diff } from '@codemirror/merge';

/**
 * Makes of `text` what `after` is to `before`, in each way that there is: next to what `text` alone has, a change can
 * belong before or behind it. There is none where the change touches what `text` writes otherwise.
 */
export function changesWithin(text: string, before: string, after: string): string[] {
  const own = diff(before, text, { scanLimit: 500 });
  const changes = diff(before, after, { scanLimit: 500 });
  const placeOf = (at: number, isBehind: boolean) => {
    const passed = own.findLast(({ fromA, toA }) => fromA < at || (isBehind && toA === at));
    if (!passed) return at;
    return at < passed.toA ? Number.NaN : at - passed.toA + passed.toB;
  };

  function change(isStartBehind: boolean, isEndBehind: boolean): string | undefined {
    let changed = '';
    let end = 0;
    for (const { fromA, toA, fromB, toB } of changes) {
      const [from, to] = [placeOf(fromA, isStartBehind), placeOf(toA, isEndBehind)];
      if (!(from >= end && to >= from)) return undefined;
      changed += text.slice(end, from) + after.slice(fromB, toB);
      end = to;
    }
    return changed + text.slice(end);
  }

  const ways = [change(false, false), change(true, true), change(true, false), change(false, true)];
  return [...new Set(ways.flatMap((way) => way ?? []))];
}

/** The rows of a table mean nothing to each other, and there can be many: the same ones stay as they are. */
export function changeRows(
  text: string,
  before: string,
  after: string,
  isSame: (one: string, other: string) => boolean,
): string {
  const [own, rowsBefore, rows] = [text, before, after].map((table) => table.split('\n')) as [
    Rows,
    Rows,
    Rows,
  ];
  if (own.length !== rowsBefore.length) return after;
  const known = new Map(rowsBefore.map((row, index) => [row, own[index]!]));
  const [head, line] = rows;
  // The head must have as many columns as the line under it.
  const isWide = columnsOf(own[1]) !== columnsOf(line) || line !== rowsBefore[1];
  return rows
    .map((row, index) => {
      if (index < 2 && isWide) return row;
      if (index === 1) return own[1];
      const kept = index > 0 ? known.get(row) : row === rowsBefore[0] && own[0];
      if (kept || rows.length !== own.length) return kept || row;
      const inTable = (one: string) => (index === 0 ? `${one}\n${line}` : `${head}\n${line}\n${one}`);
      const isSaid = (one: string) => !one.includes('\n') && isSame(inTable(one), inTable(row));
      return changesWithin(own[index]!, rowsBefore[index]!, row).find(isSaid) ?? row;
    })
    .join('\n');
}

type Rows = [head: string, line: string, ...rows: string[]];

const columnsOf = (line: string) => line.match(/-+/g)?.length;
