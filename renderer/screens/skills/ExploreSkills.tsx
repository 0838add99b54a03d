/*
 * Shows the skills of the marketplace, narrowed by category and search. The list, its loading flag
 * and its error come from the market store; search and category belong to the parent, which hears
 * of each choice through callbacks. A failed load replaces the page only while there is no list;
 * later it adds a line above the skills already there.
 */
import type { MarketplaceSkill } from '../../../common/skills';
import { useTranslation } from '../../language';
import { SkillGrid } from '../../skills';
import { useSkillMarketStore } from '../../stores';
import { Button, EmptyState, Notice } from '../../widgets';
import { MarketSkillCard } from './MarketSkillCard';
import type { SkillDetailItem } from './SkillDetailModal';
import { SkillGridSkeleton } from './SkillGridSkeleton';

interface ExploreSkillsProps {
  search: string;
  category: string | undefined;
  onCategory: (category: string | undefined) => void;
  onOpen: (skill: SkillDetailItem) => void;
}

/** What can be installed. */
export function ExploreSkills({ search, category, onCategory, onOpen }: ExploreSkillsProps) {
  const { t } = useTranslation();
  const market = useSkillMarketStore((state) => state.market);
  const isLoading = useSkillMarketStore((state) => state.marketLoading);
  const error = useSkillMarketStore((state) => state.marketError);
  // Used in both failure views; it is disabled while a load runs, so that presses do not start a
  // second one.
  const retry = (
    <Button disabled={isLoading} onClick={() => void useSkillMarketStore.getState().loadMarket()}>
      {t('marketplace.retry')}
    </Button>
  );
  if (!market) {
    if (!error) return <SkillGridSkeleton count={8} />;
    return (
      <div className="library-failure">
        <Notice tone="danger">{t('marketplace.loadErrorWhy', { reason: error })}</Notice>
        {retry}
      </div>
    );
  }

  // Each category once, in the order of first appearance. A skill without one adds nothing here
  // and is found only under the button for all.
  const categories = [...new Set(market.flatMap((skill) => skill.category || []))];
  // A category that the market does not have counts as none, so that the user sees all skills
  // rather than an empty grid with no button pressed.
  const chosen = category && categories.includes(category) ? category : undefined;
  const shown = filterSkills(market, chosen, search);
  return (
    <>
      <h2 className="tl-visually-hidden">{t('marketplace.tabs.explore')}</h2>
      {categories.length > 0 && (
        <div className="library-filters">
          <div className="skill-categories">
            {[undefined, ...categories].map((name) => (
              <button
                type="button"
                key={name ?? ''}
                className="tl-one-line"
                aria-pressed={name === chosen}
                onClick={() => onCategory(name)}
              >
                {name ?? t('marketplace.all')}
              </button>
            ))}
          </div>
        </div>
      )}
      {error && (
        <div className="library-failure library-failure--line">
          <Notice tone="danger">{t('editingLibrary.refreshFailed')}</Notice>
          {retry}
        </div>
      )}
      {shown.length === 0 ? (
        <EmptyState title={t(search ? 'marketplace.noMatch' : 'marketplace.empty')} />
      ) : (
        <SkillGrid skills={shown}>{(skill) => <MarketSkillCard skill={skill} onOpen={onOpen} />}</SkillGrid>
      )}
    </>
  );
}

function filterSkills(
  market: readonly MarketplaceSkill[],
  category: string | undefined,
  search: string,
): readonly MarketplaceSkill[] {
  // Blank input matches everything. Otherwise spaces count as typed: "git " finds "Git tools" but
  // not "digit".
  const wanted = search.toLowerCase();
  return market
    .filter((skill) => !category || skill.category === category)
    .filter(
      ({ id, name, description }) =>
        !wanted.trim() || [name, description, id].some((text) => text.toLowerCase().includes(wanted)),
    );
}
