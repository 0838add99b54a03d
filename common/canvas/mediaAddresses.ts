import { ASSET_EXTENSIONS } from '../assets';
import { textOf } from '../json';
import { AI_RESULT_FIELDS } from './nodes/kinds';

/** How a canvas names its media: as files of projects, and in the copy that others see as objects of the cloud storage. */
type MediaScheme = 'asset' | 'oss';

/**
 * The end of a file's name and, without a space, the Chinese text that goes on after it. The name itself may hold such
 * signs, as agents write it.
 */
const LAST_OF_NAME = String.raw`\.[A-Za-z0-9]+(?=[，。、；：！？（）【】《》「」『』“”‘’…—])`;

const ENDING = String.raw`\.(?:${ASSET_EXTENSIONS.join('|')})(?![A-Za-z0-9])`;
/** "a.png.webp" and "a.mp4-still.png" go on behind their first ending. */
const MORE_OF_NAME = String.raw`[\w.%()~-]*${ENDING}`;

/**
 * In Markdown a bracket ends the address, however close the next word stands; elsewhere it belongs to the name. In a
 * text an address ends with its file, whatever follows; a field that holds nothing else is an address as a whole.
 */
export function mediaAddressPattern(scheme: MediaScheme): RegExp {
  const start = `${scheme}://`;
  const inMarkdown = String.raw`(?<=\]\(<?)${start}(?:[^\s"\\()<>]|\([^\s"\\()]*\))+`;
  const wholeField = String.raw`(?<=")${start}(?:(?!${ENDING}[,，]?\s|${start})[^"\\])+${ENDING}(?=")`;
  const file = String.raw`${start}(?:(?!${start})[^\s"\\])+?${ENDING}(?!${MORE_OF_NAME})`;
  const inText = String.raw`${start}(?:(?!${LAST_OF_NAME})[^\s"\\])+(?:${LAST_OF_NAME})?`;
  return new RegExp(`${inMarkdown}|${wholeField}|${file}|${inText}`, 'gi');
}

/** Each address in the JSON text of a canvas or node once, in the order of the text. */
export function findMediaAddresses(text: string, scheme: MediaScheme): string[] {
  return [...new Set(text.match(mediaAddressPattern(scheme)))];
}

/** Where nodes keep the address of what they show. */
const SHOWN_FIELDS: ReadonlySet<string> = new Set([
  ...Object.values(AI_RESULT_FIELDS),
  'imageUrl',
  'videoUrl',
  'audioUrl',
]);

/** What a node shows itself, and not only refers to. */
export function shownMedia(data: Record<string, unknown>): string[] {
  return [...SHOWN_FIELDS].flatMap((field) => textOf(data[field]) || []);
}

/** An address that is not in the table stays as it is. */
export function replaceMediaAddresses(
  text: string,
  scheme: MediaScheme,
  replacements: ReadonlyMap<string, string>,
): string {
  return text.replace(mediaAddressPattern(scheme), (address) => replacements.get(address) ?? address);
}
