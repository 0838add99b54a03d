/** Editors count in "\n"; a file keeps the ends that its lines have. */
export function takeLineEnds(text: string, file: string): string {
  return file.includes('\r\n') ? text.replaceAll('\n', '\r\n') : text;
}
