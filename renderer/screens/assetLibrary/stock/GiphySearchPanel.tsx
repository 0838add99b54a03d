/*
 * Shows the shared StockSearchPanel for Giphy, with its own feed text and a plain line of
 * attribution instead of a link.
 */
import { useTranslation } from '../../../language';
import { type StockPanelProps, StockSearchPanel } from './StockSearchPanel';

/** Animated pictures. */
export function GiphySearchPanel(props: StockPanelProps) {
  const { t } = useTranslation();
  return (
    <StockSearchPanel
      {...props}
      tab="giphy"
      service="giphy"
      feedText={t('assets.giphy.trending')}
      attribution={t('assets.giphy.poweredBy')}
    />
  );
}
