/** How a canvas names its media: as files of projects, and in the copy that others see as objects of the cloud storage. */
type MediaScheme = 'asset' | 'oss';

/** In Markdown a bracket ends the address, however close the next word stands; elsewhere it belongs to the name. */
function patternOf(scheme: MediaScheme): RegExp {
  const start = `${scheme}://`;
  const inMarkdown = String.raw`(?<=\]\(<?)${start}(?:[^\s"\\()<>]|\([^\s"\\()]*\))+`;
  return new RegExp(String.raw`${inMarkdown}|${start}[^\s"\\]+`, 'g');
}

/** Each address in the JSON text of a canvas or node once, in the order of the text. */
export function findMediaAddresses(text: string, scheme: MediaScheme): string[] {
  return [...new Set(text.match(patternOf(scheme)))];
}

/** An address that is not in the table stays as it is. */
export function replaceMediaAddresses(
  text: string,
  scheme: MediaScheme,
  replacements: ReadonlyMap<string, string>,
): string {
  return text.replace(patternOf(scheme), (address) => replacements.get(address) ?? address);
}
