/*
 * Looks up titles, descriptions, default anchors and examples in a list of gallery entries. Where
 * the list has no usable title or anchor for a style, the label falls back to the caller's text
 * and the anchor to the built-in default.
 */
import {
  defaultPromptAnchorForStyle,
  type VisualSpecGalleryEntry,
  type VisualStyle,
} from '../../../common/visualSpec';

type Entries = readonly VisualSpecGalleryEntry[];

/** In the other language when there is no title in this one. */
export function galleryEntryTitle({ titleZh, titleEn }: VisualSpecGalleryEntry, language: string): string {
  const titles = [titleZh?.trim(), titleEn?.trim()];
  // The preferred language goes first; anything that is not Chinese prefers English.
  if (!language.startsWith('zh')) titles.reverse();
  // Skips missing and blank titles alike, as trimming has made blanks empty.
  return titles.find(Boolean) ?? '';
}

export function galleryEntryDescription(entry: VisualSpecGalleryEntry, language: string): string {
  return language.startsWith('zh') ? entry.descriptionZh : entry.descriptionEn;
}

export function findStyleEntry(entries: Entries, style: VisualStyle): VisualSpecGalleryEntry | undefined {
  return entries.find((entry) => entry.kind === 'style' && entry.style === style && entry.enabled);
}

export function visualStyleLabel(
  style: VisualStyle,
  entries: Entries,
  language: string,
  fallback: string,
): string {
  const entry = findStyleEntry(entries, style);
  return (entry && galleryEntryTitle(entry, language)) || fallback;
}

/** The anchor that a project takes over with a style. */
export function resolveStyleDefaultPromptAnchor(style: VisualStyle, entries: Entries): string {
  // `||` also covers an anchor that is empty after trimming, which `??` would let through.
  return findStyleEntry(entries, style)?.defaultPromptAnchor?.trim() || defaultPromptAnchorForStyle(style);
}

/** The examples of a style, in their order. */
export function listAnchorExamples(entries: Entries, style: VisualStyle): VisualSpecGalleryEntry[] {
  // `filter` makes a new array, so sorting leaves the caller's list as it was.
  return entries
    .filter((entry) => entry.kind === 'anchor_example' && entry.style === style)
    .sort((one, other) => one.sortOrder - other.sortOrder);
}
