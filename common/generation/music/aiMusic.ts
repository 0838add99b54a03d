import { z } from 'zod';
import { isPlainObject, oneOf, presentFields, textOf } from '../../json';
import { AI_MUSIC_MODEL_ID } from '../../settings/models';

/** Seconds. */
export const AI_MUSIC_DURATION_RANGE = { min: 5, max: 240 } as const;
/** Beats a minute. */
export const AI_MUSIC_BPM_RANGE = { min: 60, max: 220 } as const;
export const AI_MUSIC_SEED_RANGE = { min: 0, max: 2_147_483_647 } as const;
/** Beats a bar. */
export const AI_MUSIC_TIME_SIGNATURES = ['4', '3', '6'] as const;
export const AI_MUSIC_LANGUAGES = ['zh', 'en', 'ja', 'instrumental'] as const;
export const AI_MUSIC_MAX_TAGS = 12;

const wholeWithin = ({ min, max }: { min: number; max: number }) => z.int().min(min).max(max);
const filled = z.string().trim().min(1);

/** A song as the model takes it. */
export const aiMusicRequestSchema = z.object({
  model: filled.default(AI_MUSIC_MODEL_ID),
  duration: wholeWithin(AI_MUSIC_DURATION_RANGE),
  bpm: wholeWithin(AI_MUSIC_BPM_RANGE),
  timesignature: z.enum(AI_MUSIC_TIME_SIGNATURES),
  language: z.enum(AI_MUSIC_LANGUAGES),
  /** What the whole track sounds like. */
  caption: filled,
  /** What is sung when; an instrumental piece has its parts here. */
  lyrics: filled,
  tags: z.array(filled).max(AI_MUSIC_MAX_TAGS).default([]),
  negativePrompt: z.string().trim().optional(),
  seed: wholeWithin(AI_MUSIC_SEED_RANGE).optional(),
});
export type AiMusicRequest = z.infer<typeof aiMusicRequestSchema>;
/** What a model proposes for a song; a field it said nothing useful about is absent. */
export type AiMusicDraft = Partial<Omit<AiMusicRequest, 'model'>>;

/** The prompt of the order. Raises what does not fit, naming each field. */
export function serializeAiMusicRequest(request: unknown): string {
  const { data, error } = aiMusicRequestSchema.safeParse(request);
  if (error) throw new Error(z.prettifyError(error));
  return JSON.stringify(data);
}

export type AiMusicErrorCode =
  | 'duration_out_of_range'
  | 'bpm_out_of_range'
  | 'language_invalid'
  | 'timesignature_invalid'
  | 'caption_required'
  | 'lyrics_required';

/** The first thing the user must mend; its text is "canvas.aiMusic.validation.<code>". */
export function validateAiMusicParams(
  song: Partial<Record<'duration' | 'bpm' | 'timesignature' | 'language' | 'caption' | 'lyrics', unknown>>,
): { ok: true } | { ok: false; error: AiMusicErrorCode } {
  const checks: [boolean, AiMusicErrorCode][] = [
    [isWithin(song.duration, AI_MUSIC_DURATION_RANGE), 'duration_out_of_range'],
    [isWithin(song.bpm, AI_MUSIC_BPM_RANGE), 'bpm_out_of_range'],
    [oneOf(AI_MUSIC_LANGUAGES, song.language) !== undefined, 'language_invalid'],
    [oneOf(AI_MUSIC_TIME_SIGNATURES, song.timesignature) !== undefined, 'timesignature_invalid'],
    [Boolean(textOf(song.caption)?.trim()), 'caption_required'],
    [Boolean(textOf(song.lyrics)?.trim()), 'lyrics_required'],
  ];
  const failed = checks.find(([isGood]) => !isGood);
  return failed ? { ok: false, error: failed[1] } : { ok: true };
}

/** The gateway lists the music model among the sounds. */
export function isAiMusicModelAvailable(models?: readonly { id: string; type?: string }[] | null): boolean {
  return Boolean(
    models?.some(({ id, type }) => id.trim().toLowerCase() === AI_MUSIC_MODEL_ID && type === 'sfx'),
  );
}

/** What can be used of a model's answer, held within the bounds. */
export function sanitizeAiMusicDraft(answer: unknown): AiMusicDraft {
  const said = isPlainObject(answer) ? answer : {};
  const whole = (value: unknown, { min, max }: { min: number; max: number }) =>
    typeof value === 'number' && Number.isFinite(value)
      ? Math.min(max, Math.max(min, Math.round(value)))
      : undefined;
  const text = (value: unknown) => textOf(value)?.trim() || undefined;
  const draft: AiMusicDraft = {
    duration: whole(said.duration, AI_MUSIC_DURATION_RANGE),
    bpm: whole(said.bpm, AI_MUSIC_BPM_RANGE),
    timesignature: oneOf(AI_MUSIC_TIME_SIGNATURES, text(said.timesignature)),
    language: oneOf(AI_MUSIC_LANGUAGES, text(said.language)?.toLowerCase()),
    caption: text(said.caption),
    lyrics: text(said.lyrics),
    tags: Array.isArray(said.tags)
      ? said.tags
          .map((tag) => String(tag ?? '').trim())
          .filter(Boolean)
          .slice(0, AI_MUSIC_MAX_TAGS)
      : undefined,
    negativePrompt: text(said.negativePrompt),
    seed: whole(said.seed, AI_MUSIC_SEED_RANGE),
  };
  return presentFields(draft);
}

function isWithin(value: unknown, { min, max }: { min: number; max: number }): boolean {
  return typeof value === 'number' && value >= min && value <= max;
}
