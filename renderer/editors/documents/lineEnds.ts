const LINE_END = /\r\n?|\n/g;

/** A text as editors have it: every line ends in "\n". */
export function withPlainEnds(text: string): string {
  return text.includes('\r') ? text.replace(LINE_END, '\n') : text;
}

/** An edited text with the line ends of its file: every line keeps its own, and a new one ends as its neighbours do. */
export function takeLineEnds(text: string, file: string): string {
  const ends = file.match(LINE_END);
  if (!ends || !file.includes('\r')) return text;
  const before = file.split(LINE_END);
  const lines = text.split('\n');
  let same = 0;
  while (same < lines.length && lines[same] === before[same]) same += 1;
  const shift = before.length - lines.length;
  return lines.reduce((whole, line, index) => {
    const place = index <= same ? index - 1 : index - 1 + shift;
    return whole + (ends[place] ?? ends[0]) + line;
  });
}
