/*
 * Fills a stock card for a photo or a film: a thumbnail, a caption crediting the author and, for a
 * film, its length as a badge. The remaining props go on to StockCard unchanged.
 */
import { Play } from 'lucide-react';
import type { PexelsPhoto, PexelsVideo } from '../../common/stock';
import { t } from '../language';
import { formatMinutesSeconds } from './players';
import { StockCard, type StockCardProps } from './StockCard';
import { Thumbnail } from './Thumbnail';

export type PexelsItem = PexelsPhoto | PexelsVideo;

/**
 * `type` is taken out before the props are passed on; it decides whether a length may be shown.
 */
interface PexelsCardProps<Item extends PexelsItem> extends StockCardProps<Item> {
  type: 'photo' | 'video';
}

/** A photo or film of the stock service, with the name of who made it. */
export function PexelsCard<Item extends PexelsItem>({ type, ...props }: PexelsCardProps<Item>) {
  const { item } = props;
  const author = pexelsAuthor(item);
  // An item without a description, or with an empty one, is titled by its author.
  const title = ('alt' in item && item.alt) || author;
  return (
    <StockCard
      {...props}
      service="pexels"
      title={title}
      caption={t('assets.pexels.byPhotographer', { name: author })}
      colour={'avgColor' in item ? item.avgColor : undefined}
      badge={
        type === 'video' &&
        'duration' in item && (
          <span className="stock-card__length tl-figures">
            <Play size={10} fill="currentColor" />
            {formatMinutesSeconds(item.duration)}
          </span>
        )
      }
    >
      <Thumbnail url={item.thumbnailUrl} width={280} alt={title} />
    </StockCard>
  );
}

/** Who took the photo or made the film. */
export function pexelsAuthor(item: Partial<PexelsPhoto> & Partial<PexelsVideo>): string {
  // A missing photographer falls back to the user's name, and without either the result is an
  // empty string, not undefined.
  return item.photographer ?? item.user?.name ?? '';
}
