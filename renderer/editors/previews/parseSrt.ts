/** One line of subtitles. */
export interface SrtEntry {
  /**
   * The number written in the file, not the position in the result: entries that were left out
   * leave gaps.
   */
  index: number;
  /** "00:01:02.500" */
  startTime: string;
  endTime: string;
  text: string;
}

const TIMES = /(\d{2}:\d{2}:\d{2}[,.]\d{3})\s*-->\s*(\d{2}:\d{2}:\d{2}[,.]\d{3})/;

/** The readable entries of a SubRip file, in its order. */
export function parseSrt(content: string): SrtEntry[] {
  // Blank lines part the entries; \s* also takes the \r of Windows line ends.
  return content
    .trim()
    .split(/\n\s*\n/)
    .flatMap((block) => {
      const [number = '', times = '', ...lines] = block.trim().split('\n');
      const index = Number.parseInt(number, 10);
      // Without a match both times are undefined, and the check below drops the block.
      const [, startTime, endTime] = TIMES.exec(times) ?? [];
      const text = lines.join('\n').replaceAll('\r', '').trim();
      if (Number.isNaN(index) || !startTime || !endTime || text === '') return [];
      return { index, startTime: startTime.replace(',', '.'), endTime: endTime.replace(',', '.'), text };
    });
}
