import { z } from 'zod';
import { ASPECT_RATIOS } from './aspectRatio';

export const VISUAL_SPEC_FILE_NAME = 'visual-spec.json';
export const VISUAL_SPEC_VERSION = '1';

/** Also the order in which the style catalog shows them. */
export const VISUAL_STYLES = [
  'photorealistic',
  'documentary',
  'noir',
  'retro-film',
  '3d-animation',
  'anime',
  'comic',
  'flat-illustration',
  'watercolor',
  'chinese-ink',
  'pixel-art',
  'mixed-media',
  'other',
] as const;
export type VisualStyle = (typeof VISUAL_STYLES)[number];

export const VISUAL_SPEC_SOURCES = ['default', 'vudezi', 'tvc-tone', 'wizard', 'user', 'agent'] as const;
export type VisualSpecSource = (typeof VISUAL_SPEC_SOURCES)[number];

export const visualSpecSchema = z.object({
  version: z.literal(VISUAL_SPEC_VERSION),
  aspectRatio: z.enum(ASPECT_RATIOS),
  style: z.enum(VISUAL_STYLES),
  /** A short English text that opens the prompts of pictures and videos. */
  promptAnchor: z.string().min(1),
  notes: z.string().optional(),
  /** 0 when seeded, one more at each patch. */
  revision: z.number().int().min(0),
  source: z.enum(VISUAL_SPEC_SOURCES),
  updatedAt: z.string().min(1),
});

/** The content of visual-spec.json: frame and look of a project, one for all its episodes. */
export type VisualSpec = z.infer<typeof visualSpecSchema>;

/** The only keys a patch may set. */
export const VISUAL_SPEC_PATCH_KEYS = ['aspectRatio', 'style', 'promptAnchor', 'notes'] as const;
export type VisualSpecPatch = Partial<Pick<VisualSpec, (typeof VISUAL_SPEC_PATCH_KEYS)[number]>>;

/** Fails with what people can read: pages show it. */
export function parseVisualSpec(
  value: unknown,
  schema: z.ZodType<VisualSpec> = visualSpecSchema,
): VisualSpec {
  const { data, error } = schema.safeParse(value);
  if (error) throw new Error(z.prettifyError(error));
  return data;
}
