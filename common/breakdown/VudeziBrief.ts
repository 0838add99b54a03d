import { z } from 'zod';
import { type AspectRatio, normalizeAspectRatio, VISUAL_STYLES } from '../visualSpec';

const filled = z.string().min(1);
const texts = z.array(z.string());
const moment = z.object({ timeRange: filled, role: filled });

const vudeziBeatSchema = z.object({
  index: z.number().int().min(1),
  startSec: z.number().min(0),
  endSec: z.number().positive(),
  /** The beat's share of the source's duration. */
  durationRatio: z.number().positive().max(1),
  narrativeRole: filled,
  shotHints: texts,
});
export type VudeziBeat = z.infer<typeof vudeziBeatSchema>;

export const vudeziBriefSchema = z.object({
  version: z.literal('1'),
  source: z.object({
    fileName: filled,
    durationSec: z.number().positive(),
    aspectRatio: filled,
    resolution: filled,
  }),
  summary: filled,
  structure: z.object({
    type: filled,
    formula: filled,
    phases: z.array(z.object({ id: filled, timeRange: filled, role: filled, techniques: texts })),
    climax: moment.optional(),
    closing: moment.optional(),
  }),
  beats: z.array(vudeziBeatSchema).min(1),
  hook: z.object({
    type: filled,
    first3s: z.object({ visual: z.string(), subtitle: z.string(), retentionReason: z.string() }),
  }),
  subtitleStrategy: z.object({ style: filled, patterns: texts }),
  editingRhythm: z.object({
    overall: filled,
    avgCutIntervalSec: z.number().positive().optional(),
    climaxHoldSec: z.number().min(0).optional(),
  }),
  viralMechanisms: texts,
  /** `avoid` holds the reference's own names and lines, which must not be copied. */
  imitation: z.object({ keep: texts, avoid: texts.min(1) }),
  optimizations: z.array(z.object({ id: filled, suggestion: filled, adopted: z.boolean() })),
  constraints: z.object({ targetDurationSec: z.number().positive(), aspectRatio: filled }),
  visual: z
    .object({ style: z.enum(VISUAL_STYLES), promptAnchor: filled, notes: z.string().optional() })
    .optional(),
  forbiddenTerms: texts.optional(),
});

/** The transferable part of a reference video's shot-by-shot breakdown: structure, rhythm, what to keep and avoid. */
export type VudeziBrief = z.infer<typeof vudeziBriefSchema>;

/** Fails with the schema's message or with the first fault of the beat timeline. */
export function parseVudeziBrief(value: unknown): VudeziBrief {
  const brief = vudeziBriefSchema.parse(value);
  checkVudeziBeatTimeline(brief);
  return brief;
}

/** Also takes a model's answer: the brief alone, or as one fenced block. */
export function parseVudeziBriefText(text: string): VudeziBrief {
  const trimmed = text.trim();
  const inside = /^```(?:json)?([\s\S]*)```$/i.exec(trimmed)?.[1] ?? trimmed;
  return parseVudeziBrief(JSON.parse(inside.trim()));
}

/** Largest gap between a beat's `durationRatio` and its share of the timeline. */
export const VUDEZI_BEAT_RATIO_TOLERANCE = 0.02;
export const VUDEZI_BEAT_RATIO_SUM_RANGE = [0.95, 1.05] as const;
/** Sums such as 0.5 + 0.45 miss their decimal value by a hair. */
const ROUNDING = 1e-9;

/** Beats may leave gaps between them, but must not overlap or leave the source. */
export function checkVudeziBeatTimeline({
  source,
  beats,
  constraints,
}: Pick<VudeziBrief, 'source' | 'beats' | 'constraints'>): void {
  if (constraints.targetDurationSec <= 0) throw new Error('constraints.targetDurationSec must be > 0');
  let sum = 0;
  for (const [at, { index, startSec, endSec, durationRatio }] of beats.entries()) {
    const fail = (fault: string) => {
      throw new Error(`beat ${index}: ${fault}`);
    };
    const before = beats[at - 1];
    const share = (endSec - startSec) / source.durationSec;
    if (endSec > source.durationSec)
      fail(`endSec ${endSec} exceeds source.durationSec ${source.durationSec}`);
    if (startSec < 0) fail('startSec must be >= 0');
    if (endSec <= startSec) fail('endSec must be > startSec');
    if (before && startSec < before.endSec) fail('overlaps previous beat (startSec < prev.endSec)');
    if (Math.abs(durationRatio - share) > VUDEZI_BEAT_RATIO_TOLERANCE + ROUNDING) {
      fail(`durationRatio ${durationRatio} diverges from timeline (${share.toFixed(3)})`);
    }
    sum += durationRatio;
  }
  const [low, high] = VUDEZI_BEAT_RATIO_SUM_RANGE;
  if (sum < low - ROUNDING || sum > high + ROUNDING) {
    throw new Error(`beats durationRatio sum ${sum.toFixed(3)} must be within [${low}, ${high}]`);
  }
}

/** The name by which scripts and storyboards call a beat: "beat-007". */
export function formatBeatId(index: number): string {
  return `beat-${String(index).padStart(3, '0')}`;
}

/** Terms a new script must not contain, each once. */
export function collectForbiddenTerms(brief: Pick<VudeziBrief, 'imitation' | 'forbiddenTerms'>): string[] {
  const terms = [...brief.imitation.avoid, ...(brief.forbiddenTerms ?? [])].map((term) => term.trim());
  return [...new Set(terms)].filter((term) => term !== '');
}

/** The frame a project made after the brief starts with. */
export function vudeziBriefAspectRatio(brief: {
  constraints?: { aspectRatio?: unknown };
  source?: { aspectRatio?: unknown };
}): AspectRatio {
  return (
    normalizeAspectRatio(brief.constraints?.aspectRatio) ??
    normalizeAspectRatio(brief.source?.aspectRatio) ??
    '9:16'
  );
}
