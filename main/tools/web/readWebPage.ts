import { decodeMarkup } from '../../../common/encoding';
import { htmlToMarkdown } from './htmlToMarkdown';
import { type Page, toPage } from './toPage';

/** Reads what a web server has answered. Plain texts keep their lines; pictures and the like are refused. */
export function readWebPage(bytes: Uint8Array, contentType: string): Page {
  const type = contentType.split(';')[0]!.trim().toLowerCase();
  const isMarkup = type === '' || /html|xml/.test(type);
  if (!isMarkup && !/^text\/|json|yaml|script/.test(type))
    throw new Error(`This is no page to read: ${type}`);
  const text = decodeMarkup(bytes, contentType);
  if (!isMarkup) return toPage('Untitled', text);
  const { title, content } = htmlToMarkdown(text);
  return toPage(title, content);
}
