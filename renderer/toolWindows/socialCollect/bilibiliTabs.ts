/** What can be collected from Bilibili, in the order of the tabs. */
export const BILIBILI_COLLECT_TABS = [
  { id: 'links', labelKey: 'socialCollect.biliTabLinks' },
  { id: 'user-posted', labelKey: 'socialCollect.biliTabUserPosted' },
  { id: 'search', labelKey: 'socialCollect.biliTabSearch' },
  { id: 'favorites', labelKey: 'socialCollect.biliTabFavorites' },
  { id: 'history', labelKey: 'socialCollect.biliTabHistory' },
] as const;
