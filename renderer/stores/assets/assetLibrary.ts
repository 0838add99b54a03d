/** The filters of the asset library, in their order; "sfx" has a drawn icon. */
const ASSET_LIBRARY_FILTERS = [
  { value: 'all', labelKey: 'assets.all', glyph: '⊞' },
  { value: 'image', labelKey: 'assets.images', glyph: '◧' },
  { value: 'anchors', labelKey: 'assets.anchors', glyph: '◎' },
  { value: 'audio', labelKey: 'assets.audio', glyph: '♫' },
  { value: 'video', labelKey: 'assets.video', glyph: '▶' },
  { value: 'documents', labelKey: 'assets.documents', glyph: '☰' },
  { value: 'pexels', labelKey: 'assets.pexels.label', glyph: '◈' },
  { value: 'giphy', labelKey: 'assets.giphy.label', glyph: '▣' },
  { value: 'sfx', labelKey: 'assets.sfx.label', glyph: undefined },
] as const;
export type AssetLibraryFilter = (typeof ASSET_LIBRARY_FILTERS)[number]['value'];

/** Those that search elsewhere and show nothing of the project. */
export const EXTERNAL_ASSET_SOURCES: readonly AssetLibraryFilter[] = ['pexels', 'giphy', 'sfx'];

/** Anchors are offered for a series as a whole. */
export function assetFilterOptions(offersAnchors: boolean) {
  return ASSET_LIBRARY_FILTERS.filter(({ value }) => offersAnchors || value !== 'anchors');
}

/** The filter that a page address names. */
export function normalizeAssetFilter(
  requested: string | null | undefined,
  offersAnchors: boolean,
): AssetLibraryFilter {
  return assetFilterOptions(offersAnchors).find(({ value }) => value === requested)?.value ?? 'all';
}
