import { Puzzle } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { useSkillMarketStore } from '../../stores';
import { Badge, CentredPage, LeftOut, SearchField, Tabs } from '../../widgets';
import { ExploreSkills } from './ExploreSkills';
import { MySkills } from './MySkills';
import { type SkillDetailItem, SkillDetailModal } from './SkillDetailModal';
import './skills.css';

/**
 * The order of the tabs. Each value is also the end of its translation key, as in
 * marketplace.tabs.mine, so a new tab needs a text as well.
 */
const TABS = ['mine', 'explore'] as const;

/** What the agents know: their instructions, the skills that are here and those that can be had. */
export function SkillsMarketplacePage() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const [tab, setTab] = useState<(typeof TABS)[number]>('mine');
  // Search and category are kept here and not in the explore tab, which is unmounted when the user
  // changes to the other one and would forget them.
  const [search, setSearch] = useState('');
  const [category, setCategory] = useState<string>();
  const [detail, setDetail] = useState<SkillDetailItem>();
  // Adds up inside the selector, so the page is drawn again when the sum changes and not at every
  // change of the store.
  const news = useSkillMarketStore(({ updates, newAvailable }) => updates.length + newAvailable);
  // Runs once on mount. What open returns goes to React as the effect's cleanup, so the braces
  // can't be added without a return.
  useEffect(() => useSkillMarketStore.getState().open(), []);
  return (
    <CentredPage
      isWide
      title={
        <>
          {t('marketplace.title')}
          {news > 0 && <Badge tone="accent">{news}</Badge>}
        </>
      }
      onBack={() => navigate('/')}
      actions={
        <>
          <Tabs
            label={t('marketplace.title')}
            value={tab}
            tabs={TABS.map((value) => ({ value, label: t(`marketplace.tabs.${value}`) }))}
            onChange={setTab}
          />
          <div className="library-tools">
            {tab === 'explore' && hasHostedService() && (
              <SearchField label={t('marketplace.search')} value={search} onChange={setSearch} />
            )}
          </div>
        </>
      }
    >
      {tab === 'mine' ? (
        <MySkills onOpen={setDetail} />
      ) : !hasHostedService() ? (
        <LeftOut room="skills" icon={<Puzzle />} />
      ) : (
        <ExploreSkills search={search} category={category} onCategory={setCategory} onOpen={setDetail} />
      )}
      {detail && <SkillDetailModal item={detail} onClose={() => setDetail(undefined)} />}
    </CentredPage>
  );
}
