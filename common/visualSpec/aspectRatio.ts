/*
 * Settles which of the five supported frames a project uses. Stored text is first matched against
 * the list, and what does not match falls through to the next source, ending in a default by
 * project type, so both resolvers always return a supported ratio.
 */
import type { ProjectType } from '../project/projectType';

/** In this order, which also decides ties. */
export const ASPECT_RATIOS = ['16:9', '9:16', '1:1', '4:3', '3:4'] as const;
export type AspectRatio = (typeof ASPECT_RATIOS)[number];

/**
 * Blanks around the text are ignored: " 4:3 " gives "4:3", while "21:9", null and an empty text
 * give undefined.
 */
export function normalizeAspectRatio(value: unknown): AspectRatio | undefined {
  const text = String(value ?? '').trim();
  return ASPECT_RATIOS.find((ratio) => ratio === text);
}

/**
 * Typed as unknown so that `includes` takes any string, while `satisfies` still checks the
 * spelling of each entry.
 */
const PORTRAIT_TYPES: unknown[] = [
  'info-feed',
  'talking-head',
  'viral-replicate',
  'short-drama',
] satisfies ProjectType[];

export function defaultAspectRatioForProjectType(projectType?: string): AspectRatio {
  return PORTRAIT_TYPES.includes(projectType) ? '9:16' : '16:9';
}

export function resolveVisualSpecAspectRatio(
  visualSpec: { aspectRatio?: unknown } | undefined,
  projectType?: string,
): AspectRatio {
  return normalizeAspectRatio(visualSpec?.aspectRatio) ?? defaultAspectRatioForProjectType(projectType);
}

/** The frame of a project whose visual spec is not at hand. An advertisement has its own ratio field. */
export function resolveProjectAspectRatio(project: {
  projectType?: ProjectType;
  aspectRatio?: string;
  tvcAspectRatio?: string;
  visualSpecAspectRatio?: string;
}): AspectRatio {
  const own = project.projectType === 'tvc' ? project.tvcAspectRatio : project.aspectRatio;
  return (
    normalizeAspectRatio(project.visualSpecAspectRatio) ??
    normalizeAspectRatio(own) ??
    defaultAspectRatioForProjectType(project.projectType)
  );
}
