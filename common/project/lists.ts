export const PUBLISH_PLATFORMS = ['douyin', 'xiaohongshu', 'channels', 'kuaishou', 'toutiao'] as const;

/**
 * A stored list of words in normal form: texts only, trimmed, each once; nothing when none is left.
 * Older records hold a single word or words joined by commas.
 */
function normalizeWords(value: unknown): string[] | undefined {
  const items = typeof value === 'string' ? value.split(/[,，]/) : Array.isArray(value) ? value : [];
  const words = items.filter((item) => typeof item === 'string').map((item) => item.trim());
  const distinct = [...new Set(words)].filter((word) => word !== '');
  return distinct.length > 0 ? distinct : undefined;
}

/** Publish platforms the create-project wizard offers; their ids are read in any letter case. */
export function normalizePublishPlatforms(value: unknown): string[] | undefined {
  return normalizeWords(value)?.map(
    (word) => PUBLISH_PLATFORMS.find((id) => id === word.toLowerCase()) ?? word,
  );
}

/** Compliance items of an advertisement brief. */
export function normalizeComplianceList(value: unknown): string[] | undefined {
  return normalizeWords(value);
}
