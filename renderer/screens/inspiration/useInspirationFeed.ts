import { useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { classifyAd, type InspirationEntry, mergeAdKeywords } from '../../../common/feeds';
import { useSettingsStore } from '../../stores';
import { createInspirationFeed } from './createInspirationFeed';

/** The reader's state, as long as the component is there, with the marks of advertisements. */
export function useInspirationFeed() {
  const [store] = useState(createInspirationFeed);
  const feed = useStore(store);
  return { ...feed, adEntryIds: useAdEntryIds(feed.showAds, feed.entries) };
}
export type InspirationFeedState = ReturnType<typeof useInspirationFeed>;

const NO_KEYWORDS: string[] = [];

/** The advertisements among the entries; none are looked for while they are left out anyway. */
function useAdEntryIds(showAds: boolean, entries: InspirationEntry[]): ReadonlySet<number> | null {
  const custom = useSettingsStore(
    ({ settings }) => settings?.inspirationAdFilter?.customKeywords ?? NO_KEYWORDS,
  );
  const judged = useRef<{ custom: string[]; verdicts: WeakMap<InspirationEntry, boolean> }>(undefined);
  return useMemo(() => {
    if (!showAds) return null;
    // Articles are long, and only those of the last page are new.
    if (judged.current?.custom !== custom) judged.current = { custom, verdicts: new WeakMap() };
    const { verdicts } = judged.current;
    const keywords = mergeAdKeywords(custom);
    const isAd = (entry: InspirationEntry) => {
      const known = verdicts.get(entry) ?? classifyAd(entry, keywords).isAd;
      verdicts.set(entry, known);
      return known;
    };
    return new Set(entries.filter(isAd).map(({ id }) => id));
  }, [showAds, entries, custom]);
}
