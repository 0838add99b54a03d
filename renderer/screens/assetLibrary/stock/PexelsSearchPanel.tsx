/*
 * Searches Pexels through the shared StockSearchPanel and adds a switch between photos and videos.
 * The chosen tab is handed down, where a change of it makes the feed load anew, and the waiting
 * text follows it.
 */
import { useState } from 'react';
import { useTranslation } from '../../../language';
import { Tabs } from '../../../widgets';
import { type StockPanelProps, StockSearchPanel } from './StockSearchPanel';

const WEBSITE = 'https://www.pexels.com';
const KEY_PAGE = `${WEBSITE}/api/`;

/** Free photos and films. */
export function PexelsSearchPanel(props: StockPanelProps) {
  const { t } = useTranslation();
  // Held above StockSearchPanel, which stays mounted when this changes, so the words typed there
  // outlast a switch from photos to videos.
  const [tab, setTab] = useState<'pexels-photo' | 'pexels-video'>('pexels-photo');
  return (
    <StockSearchPanel
      {...props}
      tab={tab}
      service="pexels"
      feedText={t(tab === 'pexels-photo' ? 'assets.pexels.loadingCurated' : 'assets.pexels.loadingPopular')}
      kinds={
        <Tabs
          label={t('assets.filterByType')}
          value={tab}
          onChange={setTab}
          tabs={[
            { value: 'pexels-photo', label: t('assets.pexels.photos') },
            { value: 'pexels-video', label: t('assets.pexels.videos') },
          ]}
        />
      }
      noResultsHint={t('assets.pexels.noResultsHint')}
      attribution={
        <a href={WEBSITE} target="_blank" rel="noreferrer">
          {t('assets.pexels.poweredBy')}
        </a>
      }
      keyLink={
        <a href={KEY_PAGE} target="_blank" rel="noreferrer">
          {t('common.learnMore')}
        </a>
      }
    />
  );
}
