import { useEffect, useState } from 'react';
import { messageOf } from '../../../../common/errors';
import { t, useTranslation } from '../../../language';
import {
  importStockMediaItem,
  latestOnly,
  mergeStockResults,
  type StockMediaResult,
  type StockMediaTab,
  searchStockMedia,
  stockMediaFileName,
  toStockMediaItem,
} from '../../../stores';
import { type StockImportStatus, useFailureTold } from '../../../widgets';

interface Shown {
  tab: StockMediaTab;
  /** What was searched for; nothing for what the service recommends. */
  keyword: string;
  page: number;
  items: StockMediaResult[];
  total: number;
  hasMore: boolean;
}

type Imports = Readonly<Record<string, StockImportStatus>>;

/** A picture and a film may have one number. */
const keyOf = (tab: StockMediaTab, { id }: StockMediaResult) => `${tab}:${id}`;

function onlyUnderWay(imports: Imports): Imports {
  return Object.fromEntries(Object.entries(imports).filter(([, status]) => status === 'downloading'));
}

const FALLBACKS = { giphy: 'assets.giphy.noResults', pexels: 'assets.pexels.searchFailed' } as const;

/**
 * What a stock service offers, searched and page by page, and what of it was taken into the project. Of requests that
 * overlap the newest one counts.
 */
export function useStockFeed(tab: StockMediaTab, projectId: string, onAssetImported: () => void) {
  const { language } = useTranslation();
  const [begin] = useState(latestOnly);
  const [held, setHeld] = useState<Shown>();
  // What another tab has brought is of another kind.
  const shown = held?.tab === tab ? held : undefined;
  const [loading, setLoading] = useState<'first' | 'next' | undefined>('first');
  const [failure, setFailure] = useState<string>();
  const tellFailure = useFailureTold(setFailure);
  const [imports, setImports] = useState<Imports>({});

  async function load(keyword: string, page: number): Promise<void> {
    const isLatest = begin();
    setLoading(page === 1 ? 'first' : 'next');
    setFailure(undefined);
    try {
      const { items, ...facts } = await searchStockMedia(tab, keyword, page);
      if (!isLatest()) return;
      setHeld((before) => ({
        tab,
        keyword,
        page,
        items: mergeStockResults((page > 1 && before?.items) || [], items),
        ...facts,
      }));
      // What is still being taken stays marked: a second press would take it twice.
      if (page === 1) setImports(onlyUnderWay);
    } catch (error) {
      if (!isLatest()) return;
      setFailure(messageOf(error, t(FALLBACKS[tab === 'giphy' ? 'giphy' : 'pexels'])));
    }
    setLoading(undefined);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: each kind begins with what is recommended
  useEffect(() => void load('', 1), [tab, language]);

  /** Puts one into the project. Again, it takes the place of what came before. */
  async function take(result: StockMediaResult): Promise<void> {
    const tell = (status: StockImportStatus) =>
      setImports((others) => ({ ...others, [keyOf(tab, result)]: status }));
    const item = toStockMediaItem(tab, result);
    tell('downloading');
    try {
      await importStockMediaItem(projectId, item);
      tell('done');
      onAssetImported();
    } catch (error) {
      tell('error');
      tellFailure(`${stockMediaFileName(item)}: ${messageOf(error, t('assets.pexels.importFailed'))}`);
    }
  }

  return {
    shown,
    /** Which page is on its way, of the search or of what is shown. */
    loading,
    failure,
    /** Another search; without words what the service recommends. */
    search: (words: string) => void load(words.trim(), 1),
    loadMore: () => {
      if (shown?.hasMore && !loading) void load(shown.keyword, shown.page + 1);
    },
    take: (result: StockMediaResult) => void take(result),
    statusOf: (result: StockMediaResult): StockImportStatus => imports[keyOf(tab, result)] ?? 'idle',
  };
}

export type StockFeed = ReturnType<typeof useStockFeed>;
