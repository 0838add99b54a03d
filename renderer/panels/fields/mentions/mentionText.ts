// How a prompt names the pictures of its film: "@背景图" is the first one, "@参考图1" the second and so on. The film
// models read these names, so they are the same in every language.

/** With all digits that follow, so that picture 12 is never taken for picture 1. */
const MENTION = /@(?:背景图|参考图(\d+))/g;

export function mentionTokenForIndex(index: number): string {
  return index === 0 ? '@背景图' : `@参考图${index}`;
}

/** A text cut into the pictures it names, by their places in the list, and what lies between them. */
export type MentionPiece = { value: string; index?: number };

/** A name that belongs to no picture is text. */
export function cutMentions(text: string, pictureCount: number): MentionPiece[] {
  const pieces: MentionPiece[] = [];
  let end = 0;
  for (const match of text.matchAll(MENTION)) {
    const index = indexOf(match);
    if (index === undefined || index >= pictureCount) continue;
    if (match.index > end) pieces.push({ value: text.slice(end, match.index) });
    pieces.push({ value: match[0], index });
    end = match.index + match[0].length;
  }
  if (end < text.length) pieces.push({ value: text.slice(end) });
  return pieces;
}

function indexOf([, digits]: RegExpMatchArray | string[]): number | undefined {
  if (digits === undefined) return 0;
  return Number(digits) || undefined;
}

/** What has been typed of a name since its "@", which may be nothing yet; undefined while none is being typed, as in an address of mail. */
export function mentionQueryAtCaret(textBeforeCaret: string): string | undefined {
  return /(?:^|[^A-Za-z0-9])@([^\s@]*)$/.exec(textBeforeCaret)?.[1];
}

/** The text without the pictures it names; the space after each goes too. */
export function stripImageMentions(text: string): string {
  return text.replace(new RegExp(`${MENTION.source} ?`, 'g'), '');
}

/** Has every name mean the same picture after one of them has left the list. Below three pictures none has a name. */
export function renumberMentionsAfterRemoval(text: string, removed: number, pictureCount: number): string {
  if (removed < 0 || removed >= pictureCount) return text;
  if (pictureCount <= 3) return stripImageMentions(text);
  return text.replace(new RegExp(`${MENTION.source}( ?)`, 'g'), (all, digits: string | undefined, space) => {
    const index = indexOf([all, digits] as string[]);
    if (index === undefined || index >= pictureCount || index < removed) return all;
    return index === removed ? '' : mentionTokenForIndex(index - 1) + space;
  });
}
