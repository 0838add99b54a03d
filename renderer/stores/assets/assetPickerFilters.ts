/** The tabs of the asset picker, in their order. */
export const ASSET_PICKER_FILTERS = [
  { value: 'all', labelKey: 'assets.all', glyph: '⊞' },
  { value: 'episode', labelKey: 'assets.currentEpisode', glyph: '▣' },
  { value: 'image', labelKey: 'assets.images', glyph: '◧' },
  { value: 'anchors', labelKey: 'assets.anchors', glyph: '◎' },
  { value: 'audio', labelKey: 'assets.audio', glyph: '♫' },
  { value: 'video', labelKey: 'assets.video', glyph: '▶' },
  { value: 'documents', labelKey: 'assets.documents', glyph: '☰' },
  { value: 'exports', labelKey: 'assets.exports', glyph: '◎' },
] as const;
export type AssetPickerFilter = (typeof ASSET_PICKER_FILTERS)[number]['value'];

/** The filters that name a kind of asset. */
export const ASSET_KIND_FILTERS: readonly AssetPickerFilter[] = ['image', 'audio', 'video', 'documents'];

/** What a caller lets the user pick; none or an empty list means everything. */
type Allowed = readonly AssetPickerFilter[] | undefined;

export function visiblePickerFilters(allowed?: Allowed, offersAnchors = false, offersEpisode = false) {
  return ASSET_PICKER_FILTERS.filter(({ value }) => {
    if (value === 'anchors') return offersAnchors;
    if (value === 'episode') return offersEpisode;
    return !allowed?.length || (value !== 'all' && allowed.includes(value));
  });
}

/** The tab the picker opens with. */
export function resolvePickerFilter(requested: AssetPickerFilter, allowed?: Allowed): AssetPickerFilter {
  if (!allowed?.length) return requested;
  return requested !== 'all' && allowed.includes(requested) ? requested : (allowed[0] as AssetPickerFilter);
}

/** The kind to which an episode's assets are narrowed. */
export function defaultPickerFilter(allowed?: Allowed): AssetPickerFilter {
  const kinds = allowed?.filter((filter) => ASSET_KIND_FILTERS.includes(filter)) ?? [];
  return kinds.length === 1 ? (kinds[0] as AssetPickerFilter) : 'all';
}
