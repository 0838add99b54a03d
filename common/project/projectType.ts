const PROJECT_TYPES = [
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
  const text = String(value ?? 'general')
    .trim()
    .toLowerCase();
  const spellings = PROJECT_TYPES.filter((type) =>
    [type, type.replace('-', '_'), type.replace('-', '')].includes(text),
  );
  return spellings[0] ?? 'general';
}
