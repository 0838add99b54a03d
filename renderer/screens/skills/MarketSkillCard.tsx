/*
 * Draws the card of a skill that can be had from the market, with its facts in the footer and its
 * state beside them. What changes comes from the skill market store: the reason of a failed
 * install takes the place of the facts, and a running install takes the place of the button.
 * Pressing the button calls the store's install, and the card is drawn again from what the store
 * then holds.
 */
import { Check } from 'lucide-react';
import { getMarketplaceSkillStatus, type MarketplaceSkill } from '../../../common/skills';
import { useTranslation } from '../../language';
import { SkillCard } from '../../skills';
import { useSkillMarketStore } from '../../stores';
import { Button, Spinner } from '../../widgets';
import type { SkillDetailItem } from './SkillDetailModal';

/** A published skill. What can be pressed looks like a button, what is merely so is a word. */
export function MarketSkillCard(props: {
  skill: MarketplaceSkill;
  onOpen: (skill: SkillDetailItem) => void;
}) {
  const { skill, onOpen } = props;
  const { t } = useTranslation();
  const failure = useSkillMarketStore(({ installFailures }) => installFailures[skill.id]);
  const { author, version, package_type: packageType, child_skill_count: count } = skill;
  // Entries that don't apply are false and are filtered out before joining, so no stray dot is
  // left. A version of "v1.2" or "1.2" gives "v1.2" either way, and a missing one gives "v?".
  const facts = [
    author,
    packageType === 'bundle' && count > 0 && t('marketplace.bundleCount', { count }),
    version ? `v${version.replace(/^v/, '')}` : 'v?',
  ];
  return (
    <SkillCard
      icon={skill.icon}
      color={skill.color}
      name={skill.name}
      text={skill.description}
      onOpen={() => onOpen(skill)}
      footer={
        <>
          {failure === undefined ? (
            <span className="tl-one-line">{facts.filter(Boolean).join(' · ')}</span>
          ) : (
            <span className="skill-card__error tl-few-lines" role="alert" title={failure}>
              {t('marketplace.installFailedWhy', { reason: failure })}
            </span>
          )}
          <Status skill={skill} />
        </>
      }
    />
  );
}

function Status({ skill }: { skill: MarketplaceSkill }) {
  const { t } = useTranslation();
  const isInstalling = useSkillMarketStore(({ installing }) => installing.has(skill.id));
  const here = useSkillMarketStore((state) => state.here);
  const update = useSkillMarketStore(({ updates }) => updates.find(({ skillId }) => skillId === skill.id));
  // Comes before the status, so the button is gone while the install runs and can't be pressed
  // again on this card.
  if (isInstalling) {
    return (
      <span role="status">
        <Spinner />
        {t('marketplace.installing')}
      </span>
    );
  }
  // Nobody knows yet whether it is here.
  if (!here) return null;
  // The two lists are joined here and not in a selector, which would hand back a new array at each
  // read and so look changed every time.
  const status = getMarketplaceSkillStatus(skill, [...here.builtin, ...here.user], update);
  if (status === 'installed') return <Installed />;
  const install = () => void useSkillMarketStore.getState().install(skill);
  if (status === 'install') return <Button onClick={install}>{t('marketplace.install')}</Button>;
  const bare = (version: string) => version.replace(/^v/, '');
  // Neither installed nor to be installed, so an update. With 1.0 here and v1.1 on offer the
  // button ends in "v1.0 -> v1.1"; when either version is missing it just says that there is an
  // update.
  return (
    <Button className="skill-card__update" onClick={install}>
      {update?.localVersion && skill.version
        ? `${t('marketplace.update')} v${bare(update.localVersion)} -> v${bare(skill.version)}`
        : t('marketplace.updateAvailable')}
    </Button>
  );
}

export function Installed() {
  const { t } = useTranslation();
  return (
    <span className="skill-card__here">
      <Check size={14} />
      {t('marketplace.installed')}
    </span>
  );
}
