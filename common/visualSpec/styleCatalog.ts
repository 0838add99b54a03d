/*
 * Holds the built-in looks and the schema of catalog entries. The texts are kept by style, and the
 * list is built from them on each call in the order of VISUAL_STYLES, which supplies ids and sort
 * order as well. The same texts supply the anchor when a project changes its style, so editing a
 * default anchor changes both what the catalog shows and what projects take over. Building the
 * list does not run the schema; the tests do that for each entry.
 */
import { z } from 'zod';
import { ownValue } from '../json';
import { VISUAL_STYLES, type VisualStyle } from './VisualSpec';

/**
 * Titles and anchors may be missing from an entry, but both descriptions must be there. Addresses
 * of images have to be full URLs, so a relative path fails the parse. An image's sort order cannot
 * be negative, whereas that of the entry itself can be any whole number.
 */
export const visualSpecGalleryEntrySchema = z.object({
  id: z.guid(),
  kind: z.enum(['style', 'anchor_example']),
  style: z.enum(VISUAL_STYLES),
  titleZh: z.string().optional(),
  titleEn: z.string().optional(),
  descriptionZh: z.string(),
  descriptionEn: z.string(),
  /** The example anchor of an "anchor_example" entry. */
  samplePromptAnchor: z.string().optional(),
  defaultPromptAnchor: z.string().optional(),
  images: z.array(
    z.object({ url: z.url(), thumbUrl: z.url().optional(), sortOrder: z.number().int().min(0) }),
  ),
  /** The project types the entry is offered for; none means all. */
  projectTypes: z.array(z.string()),
  enabled: z.boolean(),
  sortOrder: z.number().int(),
});
export type VisualSpecGalleryEntry = z.infer<typeof visualSpecGalleryEntrySchema>;

/**
 * The schema leaves titles and default anchor optional, but a built-in style must have them all:
 * with `Required`, leaving one out fails to compile, and the anchor can be returned below as a
 * plain string.
 */
type StyleTexts = Required<
  Pick<
    VisualSpecGalleryEntry,
    'titleZh' | 'titleEn' | 'descriptionZh' | 'descriptionEn' | 'defaultPromptAnchor'
  >
>;

/**
 * Keyed by VisualStyle, so a style added to VISUAL_STYLES does not compile until its texts are
 * here. The order of the keys has no effect, since the catalog walks VISUAL_STYLES instead.
 */
const BUNDLED_VISUAL_STYLES: Record<VisualStyle, StyleTexts> = {
  photorealistic: {
    titleZh: '写实摄影',
    titleEn: 'Photorealistic',
    descriptionZh: '电影级写实画面，自然光照，35mm 镜头质感',
    descriptionEn: 'Photorealistic cinematic footage with natural lighting and 35mm lens look',
    defaultPromptAnchor: 'Photorealistic cinematic footage, natural lighting, 35mm lens look',
  },
  documentary: {
    titleZh: '纪实影像',
    titleEn: 'Documentary',
    descriptionZh: '手持纪实镜头，自然光，观察式真实感',
    descriptionEn:
      'Documentary-style handheld footage with natural available light and observational realism',
    defaultPromptAnchor:
      'Documentary-style handheld footage, natural available light, observational realism, unpolished authenticity',
  },
  noir: {
    titleZh: '黑色电影',
    titleEn: 'Film noir',
    descriptionZh: '高对比明暗，低调布光，浓重阴影与悬疑氛围',
    descriptionEn: 'Film noir cinematography with high contrast chiaroscuro lighting and deep shadows',
    defaultPromptAnchor:
      'Film noir cinematography, high contrast chiaroscuro lighting, deep shadows, moody atmosphere',
  },
  'retro-film': {
    titleZh: '复古胶片',
    titleEn: 'Retro film',
    descriptionZh: '胶片颗粒，褪色色调，70–80 年代怀旧电影质感',
    descriptionEn: 'Vintage film aesthetic with analog grain and faded nostalgic color grading',
    defaultPromptAnchor:
      'Vintage film aesthetic, analog grain, faded color grading, nostalgic 70s-80s cinema look',
  },
  '3d-animation': {
    titleZh: '3D 动画',
    titleEn: '3D animation',
    descriptionZh: '皮克斯质感三维动画，柔和光照，风格化角色',
    descriptionEn: 'Pixar-quality 3D animation with soft lighting and stylized characters',
    defaultPromptAnchor: 'Pixar-quality 3D animation, soft subsurface scattering, stylized characters',
  },
  anime: {
    titleZh: '动漫',
    titleEn: 'Anime',
    descriptionZh: '现代动漫插画，干净线稿，鲜明赛璐璐着色',
    descriptionEn: 'Modern anime illustration with clean linework and vibrant cel shading',
    defaultPromptAnchor: 'Modern anime illustration, clean linework, vibrant cel shading',
  },
  comic: {
    titleZh: '漫画',
    titleEn: 'Comic',
    descriptionZh: '美漫线稿，粗墨线，网点阴影，动态分格构图',
    descriptionEn: 'Western comic book art with bold ink outlines and halftone shading',
    defaultPromptAnchor:
      'Western comic book art, bold ink outlines, halftone shading, dynamic panel composition',
  },
  'flat-illustration': {
    titleZh: '扁平插画',
    titleEn: 'Flat illustration',
    descriptionZh: '扁平矢量插画，大胆色块，极简纹理',
    descriptionEn: 'Flat vector illustration with bold shapes and minimal texture',
    defaultPromptAnchor: 'Flat vector illustration, bold shapes, minimal texture',
  },
  watercolor: {
    titleZh: '水彩插画',
    titleEn: 'Watercolor',
    descriptionZh: '水彩湿边晕染，纸质纹理，半透明叠色',
    descriptionEn: 'Watercolor illustration with soft wet edges and visible paper texture',
    defaultPromptAnchor:
      'Watercolor illustration, soft wet edges, visible paper texture, translucent layered washes',
  },
  'chinese-ink': {
    titleZh: '水墨国画',
    titleEn: 'Chinese ink',
    descriptionZh: '水墨写意，笔触苍劲，留白意境，墨色浓淡',
    descriptionEn: 'Chinese ink wash painting with expressive brush strokes and atmospheric negative space',
    defaultPromptAnchor:
      'Chinese ink wash painting, expressive brush strokes, atmospheric negative space, muted ink tones',
  },
  'pixel-art': {
    titleZh: '像素复古',
    titleEn: 'Pixel art',
    descriptionZh: '16-bit 像素美学，有限色板，复古游戏视觉',
    descriptionEn: 'Retro pixel art with crisp 16-bit aesthetic and limited color palette',
    defaultPromptAnchor:
      'Retro pixel art, crisp 16-bit aesthetic, limited color palette, nostalgic game visual style',
  },
  'mixed-media': {
    titleZh: '混合媒介',
    titleEn: 'Mixed media',
    descriptionZh: '摄影与插画混合媒介，多层次视觉',
    descriptionEn: 'Mixed-media visuals blending photographic and illustrated elements',
    defaultPromptAnchor: 'Mixed-media visual style blending photographic and illustrated elements',
  },
  other: {
    titleZh: '其他',
    titleEn: 'Other',
    descriptionZh: '自定义视觉风格，由提示词锚点具体描述',
    descriptionEn: 'Custom visual style described in the prompt anchor field',
    defaultPromptAnchor: 'Consistent custom visual style as described in prompt anchor',
  },
};

/** The built-in entry of every style; hosted entries are laid over them. */
export function listBundledStyleCatalog(): VisualSpecGalleryEntry[] {
  // The id ends in the position, counted from 1, as two hex digits: "other" at index 12 becomes
  // 13, "d", padded to "0d". Ids thus follow the order of VISUAL_STYLES: a style put in the middle
  // shifts the id and sort order of those after it, so anything that keeps or matches these ids
  // would then point to another style. The two arrays are new for each entry, so changing one
  // leaves the others alone.
  return VISUAL_STYLES.map((style, at) => ({
    id: `00000000-0000-4000-8000-0000000000${(at + 1).toString(16).padStart(2, '0')}`,
    kind: 'style',
    style,
    ...BUNDLED_VISUAL_STYLES[style],
    images: [],
    projectTypes: [],
    enabled: true,
    sortOrder: at,
  }));
}

/** The anchor a project takes over when its style changes and no anchor is given. */
export function defaultPromptAnchorForStyle(style: string): string {
  // The parameter is any string, so a name outside the catalog can arrive at run time despite the
  // complete record.
  const texts = ownValue(BUNDLED_VISUAL_STYLES, style);
  // Throwing keeps a project from being given a style without an anchor, which the spec's schema
  // would refuse anyway.
  if (!texts) throw new Error(`Missing bundled style catalog entry: ${style}`);
  // This is not the anchor of a new project: buildVisualSpecDefaults has its own texts, and its
  // photorealistic ones differ from the one here.
  return texts.defaultPromptAnchor;
}
