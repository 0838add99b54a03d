/*
 * Searches stock media and shows the outcome as cards to choose from. The hook and the grid are
 * separate: the caller runs the search, holds the choice and passes both in, while the grid
 * remembers only which item is being previewed. Without the hosted service nothing is searched and
 * a note takes the place of the results. Otherwise the grid shows loading, failure, an empty
 * result or the cards.
 */
import { Images } from 'lucide-react';
import { useState } from 'react';
import { messageOf } from '../../../common/errors';
import type { GiphyGif, PexelsPhoto, PexelsVideo } from '../../../common/stock';
import { hasHostedService } from '../../hasHostedService';
import { t, useTranslation } from '../../language';
import {
  type Loaded,
  type StockMediaResult,
  type StockMediaTab,
  searchStockMedia,
  useLoaded,
} from '../../stores';
import {
  EmptyState,
  GiphyCard,
  LeftOut,
  Notice,
  PexelsCard,
  PublishedMedia,
  pexelsAuthor,
  Spinner,
} from '../../widgets';
import { MediaPreviewDialog } from './MediaPreviewDialog';
import './StockMediaGrid.css';

/** The first page for a keyword; an older search that answers late changes nothing. Nothing is asked without a word. */
export function useStockSearch(tab: StockMediaTab, keyword: string): Loaded<StockMediaResult[]> {
  // Trimmed before it enters the key, so blanks around a word do not make it a different search.
  const wanted = keyword.trim();
  // The key joins tab and word, so a change of either is a new search. A blank word or an absent
  // service gives an empty list, not a failure.
  return useLoaded(`${tab} ${wanted}`, async () =>
    wanted && hasHostedService() ? (await searchStockMedia(tab, wanted)).items : [],
  );
}

interface StockMediaGridProps {
  tab: StockMediaTab;
  results: Loaded<StockMediaResult[]>;
  /** The ids of the chosen ones. */
  selected: ReadonlySet<string>;
  onChoose: (id: string) => void;
}

/** What a search has found, to choose from. */
export function StockMediaGrid({ tab, results, selected, onChoose }: StockMediaGridProps) {
  const { t } = useTranslation();
  const [previewed, setPreviewed] = useState<StockMediaResult>();
  // Has to come before the checks of the results: useStockSearch gives an empty list in this case,
  // which would otherwise read as nothing found.
  if (!hasHostedService()) {
    return (
      <div className="stock-grid__note">
        <LeftOut room="stock" icon={<Images />} />
      </div>
    );
  }
  if (results.state === 'loading') {
    return (
      <div className="stock-grid__note">
        <Spinner label={t('canvas.hashtag.searching')} />
      </div>
    );
  }
  if (results.state === 'failed') {
    return <Notice tone="danger">{messageOf(results.error, t('canvas.hashtag.searchError'))}</Notice>;
  }
  if (results.value.length === 0) {
    return (
      <div className="stock-grid__note">
        <EmptyState icon={<Images />} title={t('canvas.hashtag.empty')} />
      </div>
    );
  }
  // What both kinds of card have in common. A click on the preview stores the item here, and the
  // dialog below stays open until it is cleared.
  const common = (item: StockMediaResult) => ({
    isSelected: selected.has(String(item.id)),
    // Ids may be numbers, but the chosen ones are kept as strings: 12 is passed on as "12" and
    // matches the set above.
    onSelect: (id: string | number) => onChoose(String(id)),
    onPreview: setPreviewed,
    hideImport: true,
  });
  return (
    <PublishedMedia>
      <div className="stock-grid">
        {results.value.map((item) =>
          tab === 'giphy' ? (
            <GiphyCard key={item.id} item={item as GiphyGif} {...common(item)} />
          ) : (
            <PexelsCard
              key={item.id}
              item={item as PexelsPhoto | PexelsVideo}
              type={tab === 'pexels-video' ? 'video' : 'photo'}
              {...common(item)}
            />
          ),
        )}
        {previewed && (
          <MediaPreviewDialog
            src={previewed.downloadUrl || previewed.thumbnailUrl}
            name={nameOf(previewed)}
            isVideo={tab === 'pexels-video'}
            onClose={() => setPreviewed(undefined)}
          />
        )}
      </div>
    </PublishedMedia>
  );
}

/**
 * Names the preview dialog, and so must never come out empty for want of a title.
 */
function nameOf(item: StockMediaResult): string {
  // The presence of the field tells the kinds apart; an empty title still counts as this kind and
  // gets the fallback text.
  if ('title' in item) return item.title || t('assets.giphy.fallbackTitle');
  // A result with no description, or an empty one, goes by its author.
  return ('alt' in item && item.alt) || pexelsAuthor(item);
}
