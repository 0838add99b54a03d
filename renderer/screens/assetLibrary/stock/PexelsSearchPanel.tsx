import { useState } from 'react';
import { useTranslation } from '../../../language';
import { openExternal } from '../../../stores';
import { Tabs } from '../../../widgets';
import { type StockPanelProps, StockSearchPanel } from './StockSearchPanel';

const WEBSITE = 'https://www.pexels.com';
const KEY_PAGE = `${WEBSITE}/api/`;

/** Free photos and films. */
export function PexelsSearchPanel(props: StockPanelProps) {
  const { t } = useTranslation();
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
      attribution={<WebLink address={WEBSITE} text={t('assets.pexels.poweredBy')} />}
      keyLink={<WebLink address={KEY_PAGE} text={t('common.learnMore')} />}
    />
  );
}

/** Opens in the system's browser. */
function WebLink({ address, text }: { address: string; text: string }) {
  return (
    <a
      href={address}
      onClick={(event) => {
        event.preventDefault();
        void openExternal(address);
      }}
    >
      {text}
    </a>
  );
}
