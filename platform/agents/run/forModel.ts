import { estimateTokens } from '../memory/tokens';
import { openStep, type RunState } from './state';

/** Tokens that one result may take in the next request, and all of a step together: gateways refuse what is too long. */
const LONGEST_RESULT = 32_000;
const LONGEST_STEP = 64_000;
const ALWAYS_LEFT = 4_000;

/** A result as the model gets it: of one that is too long the beginning and the end, with a note of what is missing. */
export function resultForModel(state: RunState, output: string): string {
  const ended = (openStep(state)?.calls ?? []).map(({ phase }) => phase);
  const taken = ended.reduce(
    (sum, phase) => sum + (phase.at === 'end' ? estimateTokens(phase.output) : 0),
    0,
  );
  const room = Math.min(LONGEST_RESULT, Math.max(ALWAYS_LEFT, LONGEST_STEP - taken));
  return shorten(output, room, ': the result is too long. Ask for less at a time.');
}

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
