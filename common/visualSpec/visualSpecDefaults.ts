/*
 * Makes the first spec of a project from the little that is known about it. The frame comes from
 * the given ratio or the project type; the look comes from the tone for an advertisement and from
 * the type for all others. buildFirstVisualSpec adds the version, revision and time that turn
 * these defaults into a full spec.
 */
import { ownValue } from '../json';
import { type AspectRatio, defaultAspectRatioForProjectType, normalizeAspectRatio } from './aspectRatio';
import type { VisualSpec, VisualSpecSource, VisualStyle } from './VisualSpec';

/** What a spec is made from when a project has none. */
export interface VisualSpecSeed {
  projectType?: string;
  /**
   * The only ratio read here, so for an advertisement the caller has to pass that project's own
   * ratio in this field.
   */
  aspectRatio?: string;
  tvcTone?: string;
  source?: VisualSpecSource;
}

type Look = { style: VisualStyle; promptAnchor: string };

/** The look of an advertisement by its visual tone. */
const TVC_LOOKS: Record<string, Look> = {
  cinematic: {
    style: 'photorealistic',
    promptAnchor: 'Cinematic TVC, slow pacing, dramatic lighting, emotional visual metaphor',
  },
  'minimalist-premium': {
    style: 'photorealistic',
    promptAnchor: 'Minimalist premium TVC, negative space, texture close-ups, restrained palette',
  },
  'warm-lifestyle': {
    style: 'photorealistic',
    promptAnchor: 'Warm lifestyle TVC, natural home light, authentic daily moments',
  },
  'cold-tech': {
    style: 'photorealistic',
    promptAnchor: 'Cold tech TVC, precise motion, cool palette, product feature visualization',
  },
  'retro-nostalgic': {
    style: 'mixed-media',
    promptAnchor: 'Retro nostalgic TVC, film grain, vintage color grading',
  },
  playful: {
    style: 'photorealistic',
    promptAnchor: 'Playful upbeat TVC, bright colors, quick rhythm, light humor',
  },
  'emotional-narrative': {
    style: 'photorealistic',
    promptAnchor: 'Emotional narrative TVC, character-driven warmth, gentle pacing',
  },
  custom: { style: 'other', promptAnchor: 'Custom TVC visual tone aligned with brand brief' },
};

/**
 * Types without an entry, "short-drama" for one, take OTHER_ANCHOR.
 */
const ANCHORS: Record<string, string> = {
  'info-feed':
    'Vertical short-form photorealistic product video, clean natural light, crisp mobile-first framing',
  'talking-head':
    'Photorealistic talking-head studio setup, soft key light, neutral background, broadcast clarity',
  science: 'Photorealistic educational visuals, clear lighting, diagram-friendly composition',
};
const OTHER_ANCHOR = 'Photorealistic cinematic b-roll, natural lighting, 35mm lens look';

/** Frame and look a project of that type starts with. */
export function buildVisualSpecDefaults({
  projectType = 'general',
  aspectRatio,
  tvcTone,
  source,
}: VisualSpecSeed): Look & { aspectRatio: AspectRatio; source: VisualSpecSource } {
  // An unsupported ratio counts as none: "21:9" with "talking-head" gives "9:16".
  const frame = normalizeAspectRatio(aspectRatio) ?? defaultAspectRatioForProjectType(projectType);
  if (projectType === 'tvc') {
    // A missing or unlisted tone gets the cinematic look, and the source still reads "tvc-tone"
    // unless the caller names another.
    const look = ownValue(TVC_LOOKS, tvcTone) ?? TVC_LOOKS.cinematic!;
    return { aspectRatio: frame, ...look, source: source ?? 'tvc-tone' };
  }
  const promptAnchor = ownValue(ANCHORS, projectType) ?? OTHER_ANCHOR;
  // Outside advertisements the style is the same for every type; only the anchor varies.
  return { aspectRatio: frame, style: 'photorealistic', promptAnchor, source: source ?? 'default' };
}

export function buildFirstVisualSpec(seed: VisualSpecSeed, now: string): VisualSpec {
  const { aspectRatio, style, promptAnchor, source } = buildVisualSpecDefaults(seed);
  // Revision 0 marks a seeded spec that has not been patched. The time is taken as given and must
  // not be empty, or the spec would later fail its schema.
  return { version: '1', aspectRatio, style, promptAnchor, revision: 0, source, updatedAt: now };
}
