import type { GiphyGif } from '../../common/stock';
import { t } from '../language';
import { StockCard, type StockCardProps } from './StockCard';

/** An animated picture of the stock service. */
export function GiphyCard(props: StockCardProps<GiphyGif>) {
  const { title: given, thumbnailUrl } = props.item;
  const title = given || t('assets.giphy.fallbackTitle');
  return (
    <StockCard {...props} service="giphy" title={title} caption={title}>
      {/* No thumbnail: a small copy would stand still. */}
      <img className="stock-card__moving" src={thumbnailUrl} alt={title} loading="lazy" />
    </StockCard>
  );
}
