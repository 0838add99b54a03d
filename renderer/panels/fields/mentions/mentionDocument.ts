import { type Node, Schema } from '@milkdown/kit/prose/model';
import { TextSelection, type Transaction } from '@milkdown/kit/prose/state';
import { toThumbnailUrl } from '../../../../common/assets';
import { mediaPageUrl } from '../../../widgets';
import { cutMentions, mentionQueryAtCaret } from './mentionText';

/** A picture that can be named, in the order of the film's list. */
export interface NamedPicture {
  url: string;
  label: string;
}

/** One run of text with its line breaks, and pictures in it. Its text content is the prompt as it is stored. */
export const schema = new Schema({
  nodes: {
    doc: { content: 'prompt' },
    prompt: {
      content: '(text | mention)*',
      code: true,
      toDOM: () => ['div', 0],
      parseDOM: [{ tag: 'div', preserveWhitespace: 'full' }],
    },
    text: {},
    mention: {
      inline: true,
      atom: true,
      selectable: false,
      attrs: { token: {}, label: {}, url: {} },
      leafText: ({ attrs }) => attrs.token,
      toDOM: createMentionChip,
    },
  },
});

function createMentionChip({ attrs: { token, label, url } }: Node): HTMLElement {
  const chip = document.createElement('span');
  chip.className = 'mention-chip';
  chip.dataset.token = token;
  const picture = document.createElement('img');
  picture.src = toThumbnailUrl(mediaPageUrl(url), 16 * (globalThis.devicePixelRatio || 1));
  picture.alt = '';
  picture.draggable = false;
  picture.addEventListener('error', () => picture.remove());
  chip.append(picture, label);
  return chip;
}

/** The prompt of the document up to a place in it. */
export function promptBefore(doc: Node, position = doc.content.size): string {
  return doc.textBetween(0, position);
}

/** What is being typed of a picture's name at a place in the document. A name that shows as its picture is none. */
export function queryAt(doc: Node, position: number): string | undefined {
  return mentionQueryAtCaret(doc.textBetween(0, position, '', '\ufffc'));
}

/** Puts a text in place of everything; the caret is counted in letters of the text. */
export function writePrompt(change: Transaction, text: string, caret: number): Transaction {
  const old = change.doc.firstChild!;
  change.replaceWith(1, 1 + old.content.size, text ? schema.text(text) : []);
  const end = 1 + text.length;
  return change.setSelection(TextSelection.create(change.doc, Math.min(end, 1 + Math.max(0, caret))));
}

/** Every name that is written out becomes the picture it means. */
export function showMentions(change: Transaction, pictures: readonly NamedPicture[]): Transaction {
  const found: { from: number; to: number; chip: Node }[] = [];
  change.doc.descendants((node, start) => {
    let from = start;
    for (const { value, index } of cutMentions(node.text ?? '', pictures.length)) {
      const to = from + value.length;
      if (index !== undefined) {
        const chip = schema.node('mention', { token: value, ...pictures[index] });
        found.push({ from, to, chip });
      }
      from = to;
    }
  });
  // From the end on, so that the places before stay right.
  for (const { from, to, chip } of found.reverse()) change.replaceWith(from, to, chip);
  return change;
}
