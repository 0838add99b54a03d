/*
 * Builds the two messages that ask a chat model for a song as JSON. The system prompt is filled in
 * once, when the module loads, so that the limits it tells the model are those the program uses;
 * the user message is made anew for each request.
 */
import {
  AI_MUSIC_BPM_RANGE,
  AI_MUSIC_DURATION_RANGE,
  AI_MUSIC_LANGUAGES,
  AI_MUSIC_SEED_RANGE,
  AI_MUSIC_TIME_SIGNATURES,
} from '../../../common/generation';
import instructions from '../../../resources/instructions/music-fill.md';

const oneOf = (values: readonly string[]) => values.map((value) => `"${value}"`).join(' | ');

/** What the instructions take from the program, as "{{name}}". */
const PLACEHOLDERS: Record<string, string | number> = {
  durationMin: AI_MUSIC_DURATION_RANGE.min,
  durationMax: AI_MUSIC_DURATION_RANGE.max,
  bpmMin: AI_MUSIC_BPM_RANGE.min,
  bpmMax: AI_MUSIC_BPM_RANGE.max,
  seedMin: AI_MUSIC_SEED_RANGE.min,
  seedMax: AI_MUSIC_SEED_RANGE.max,
  timeSignatures: oneOf(AI_MUSIC_TIME_SIGNATURES),
  languages: oneOf(AI_MUSIC_LANGUAGES),
};

/**
 * A name that the table lacks stays in the text with its braces, and `??` lets a limit of 0
 * through.
 */
export const AI_MUSIC_FILL_SYSTEM_PROMPT = instructions
  .trim()
  .replace(/{{(\w+)}}/g, (placeholder, name) => String(PLACEHOLDERS[name] ?? placeholder));

/** `current` is what the node holds. */
export function buildAiMusicFillUserMessage(ask: {
  prompt: string;
  current?: Record<string, unknown>;
}): string {
  // Without a current node the model is shown {}.
  return [
    `User request: ${ask.prompt.trim()}`,
    `Current node (merge/improve; do not blindly wipe useful fields): ${JSON.stringify(ask.current ?? {})}`,
    'Return one compact JSON object only.',
  ].join('\n');
}
