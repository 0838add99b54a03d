export const PROJECT_TYPES = [
  'general',
  'talking-head',
  'info-feed',
  'viral-replicate',
  'short-drama',
  'science',
  'tvc',
] as const;
export type ProjectType = (typeof PROJECT_TYPES)[number];

/** Reads a stored or given type, older spellings included; anything unknown is a general project. */
export function normalizeProjectType(value: unknown): ProjectType {
  return findProjectType(value) ?? 'general';
}

export function findProjectType(value: unknown): ProjectType | undefined {
  const text = String(value).trim().toLowerCase();
  return PROJECT_TYPES.find((type) => [type, type.replace('-', '_'), type.replace('-', '')].includes(text));
}
