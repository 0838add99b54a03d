import { z } from 'zod';

const label = {
  required: z.boolean().optional(),
  labelZh: z.string().optional(),
  labelEn: z.string().optional(),
};
const paramSpecSchema = z.discriminatedUnion('type', [
  z.object({ type: z.literal('string'), default: z.string().optional(), ...label }),
  z.object({ type: z.literal('color'), default: z.string().optional(), ...label }),
  z.object({ type: z.literal('number'), default: z.number().optional(), ...label }),
]);

/** A ready-made look of a caption that moves. Its texts may hold `{{name}}`, to be filled for each caption. */
export const effectPackSchema = z.object({
  id: z.guid(),
  /** By this the user names it. */
  slug: z.string().regex(/^[a-z0-9][a-z0-9-]{0,63}$/),
  name: z.string().min(1),
  category: z.enum(['caption', 'transition', 'motion']),
  tags: z.array(z.string()),
  sceneTags: z.array(z.string()),
  emotionTags: z.array(z.string()),
  htmlTemplate: z.string(),
  cssTemplate: z.string(),
  /** Code that adds to the composition's timeline, `tl`. */
  gsapEntrance: z.string(),
  gsapExit: z.string(),
  /** How long such a caption should last, in seconds. */
  durationHintSec: z.number().optional(),
  fontSpecs: z.array(
    z.object({
      fontId: z.string().min(1),
      weight: z.number().int(),
      style: z.enum(['normal', 'italic']).optional(),
    }),
  ),
  /** A sound of the catalog that goes with it. */
  sfxId: z.guid().optional(),
  /** "text", "color" and "size_px" mean the caption's own; all others are the pack's. */
  paramSchema: z.record(z.string(), paramSpecSchema),
  previewConfig: z.object({
    sampleText: z.string(),
    canvasWidth: z.number().int().positive(),
    canvasHeight: z.number().int().positive(),
    loopSec: z.number().positive().optional(),
  }),
  advancedOverride: z.boolean(),
  enabled: z.boolean(),
  sortOrder: z.number().int(),
  updatedAt: z.string(),
});

export type EffectPack = z.infer<typeof effectPackSchema>;
export type EffectPackCategory = EffectPack['category'];

export const DEFAULT_EFFECT_PACK_PREVIEW_CONFIG: EffectPack['previewConfig'] = {
  sampleText: '预览文字',
  canvasWidth: 1080,
  canvasHeight: 1920,
};

/** What an effect is shown on: the usual sample in the user's language, else the pack's own. */
export function sampleTextOf({ previewConfig }: EffectPack, t: (key: string) => string): string {
  const { sampleText } = previewConfig;
  const isUsual = sampleText === DEFAULT_EFFECT_PACK_PREVIEW_CONFIG.sampleText;
  return isUsual ? t('editingLibrary.effects.usualSample') : sampleText;
}
