/** The day that stands for "no day": a cell with a time alone counts from it. */
const NO_DAY = '1899-12-30';

/** What a workbook's cell says, much as its own program writes it. */
export function writeCell(cell: unknown): string {
  if (cell instanceof Date) return writeMoment(cell);
  // Sums carry a trace of the way numbers are stored: 0.30000000000000004.
  if (typeof cell === 'number') return String(Number(cell.toPrecision(15)));
  return cell === null || cell === undefined ? '' : String(cell);
}

function writeMoment(moment: Date): string {
  if (Number.isNaN(moment.getTime())) return '';
  // Times are stored as fractions of a day, which miss the second by a hair.
  const [day, time = ''] = new Date(Math.round(moment.getTime() / 1000) * 1000).toISOString().split('T');
  const clock = time.slice(0, time.startsWith('00', 6) ? 5 : 8);
  if (day === NO_DAY) return clock;
  return clock === '00:00' ? day! : `${day} ${clock}`;
}
