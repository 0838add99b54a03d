import { estimateTokens } from './tokens';

/** The beginning and the end of a text that takes more than so many tokens, with a note of what is missing. */
export function shorten(text: string, room: number, advice = ''): string {
  const tokens = estimateTokens(text);
  if (tokens <= room) return text;
  const kept = Math.floor((text.length * room) / tokens);
  const head = cutWithin(text, Math.floor(kept * 0.8));
  const tail = cutWithin(text, text.length - (kept - head));
  const note = `[${tail - head} of ${text.length} characters are left out here${advice}]`;
  return `${text.slice(0, head)}\n${note}\n${text.slice(tail)}`;
}

/** The place, or the one after it: half a character makes gateways refuse the whole request. */
function cutWithin(text: string, place: number): number {
  const unit = text.charCodeAt(place);
  return unit >= 0xdc00 && unit <= 0xdfff ? place + 1 : place;
}
