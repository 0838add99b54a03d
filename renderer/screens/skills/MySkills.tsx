/*
 * Shows what is installed, section by section: agents, built-in skills, the user's own skills,
 * then tools. The skills and tools come as one object from the skill market store, and until it is
 * there placeholders stand in the skill sections. A press on a card goes up through onOpen to the
 * page, which shows the details. Uninstalling goes through a question first: the card names the
 * skill, the sections hold it while the dialog is open, and the store does the work. The agents
 * stand apart from this and show even when the skills could not be loaded.
 */
import { Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { SkillDoc, ToolCapability } from '../../../common/skills';
import { useTranslation } from '../../language';
import { GroupedSkillList, SkillCard, SkillGrid, skillName, skillPurpose } from '../../skills';
import { useSkillMarketStore } from '../../stores';
import { Button, DeleteDialog, IconButton, Notice } from '../../widgets';
import { AgentConfigSection } from './agents/AgentConfigSection';
import { Installed } from './MarketSkillCard';
import type { SkillDetailItem } from './SkillDetailModal';
import { SkillGridSkeleton } from './SkillGridSkeleton';

type OnOpen = (item: SkillDetailItem) => void;
/**
 * Taken from the store itself, so it follows the store's type, with the value that stands for "not
 * loaded yet" included.
 */
type Here = ReturnType<typeof useSkillMarketStore.getState>['here'];

/** What is here already: the agents with their instructions, skills and tools. */
export function MySkills({ onOpen }: { onOpen: OnOpen }) {
  const { t } = useTranslation();
  const here = useSkillMarketStore((state) => state.here);
  // Data and error can stand together: after a failed reload the notice shows above the old
  // sections. With an error and no data the sections are left out, since their placeholders would
  // promise cards that aren't coming.
  const error = useSkillMarketStore((state) => state.hereError);
  return (
    <>
      <AgentConfigSection />
      {error && (
        <div className="library-failure library-failure--line">
          <Notice tone="danger">{t('marketplace.loadErrorWhy', { reason: error })}</Notice>
          <Button onClick={() => void useSkillMarketStore.getState().loadHere()}>
            {t('marketplace.retry')}
          </Button>
        </div>
      )}
      {(here || !error) && <SkillSections here={here} onOpen={onOpen} />}
    </>
  );
}

function SkillSections({ here, onOpen }: { here: Here; onOpen: OnOpen }) {
  const { t } = useTranslation();
  // The skill the user is being asked about. The dialog is there as long as this is set, and
  // closing it without an answer leaves the skill alone.
  const [leaving, setLeaving] = useState<SkillDoc>();
  return (
    <>
      <SkillSection title={t('marketplace.builtinSectionTitle')} skills={here?.builtin} onOpen={onOpen} />
      {here && here.builtin.length + here.user.length === 0 && <DefaultPack />}
      <SkillSection
        title={t('marketplace.installedSectionTitle')}
        skills={here?.user}
        emptyText={t('marketplace.installedEmpty')}
        onOpen={onOpen}
        onUninstall={setLeaving}
      />
      {here && here.tools.length > 0 && <Tools tools={here.tools} onOpen={onOpen} />}
      {leaving && (
        <DeleteDialog
          title={t('settings.uninstallSkillConfirm', { skillName: skillName(leaving) })}
          action={t('settings.uninstallSkill')}
          onClose={() => setLeaving(undefined)}
          onDelete={() => void useSkillMarketStore.getState().uninstall(leaving.id)}
        >
          {t('settings.uninstallSkillFolder')}
        </DeleteDialog>
      )}
    </>
  );
}

interface SkillSectionProps {
  title: string;
  /** Not there before they are known. */
  skills: readonly SkillDoc[] | undefined;
  /**
   * Left out for the built-in skills, so an empty list there shows its heading and a 0, with
   * nothing below.
   */
  emptyText?: string;
  onOpen: OnOpen;
  /**
   * Without it the cards have no uninstall button, which is how built-in skills are kept from
   * being removed here.
   */
  onUninstall?: (skill: SkillDoc) => void;
}

function SkillSection({ title, skills, emptyText, onOpen, onUninstall }: SkillSectionProps) {
  // Three cases: undefined keeps these placeholders, an empty list gives the text, and a filled
  // one gives the cards. Undefined must not be taken for empty, or "nothing installed" would flash
  // up while loading.
  let list: ReactNode = <SkillGridSkeleton count={4} />;
  if (skills?.length === 0) list = emptyText && <p className="skill-section__empty">{emptyText}</p>;
  else if (skills) {
    list = (
      <GroupedSkillList
        skills={skills}
        renderSkill={(skill) => (
          <InstalledSkillCard skill={skill} onOpen={onOpen} onUninstall={onUninstall} />
        )}
      />
    );
  }
  return (
    <section className="skill-section">
      <h2>
        {title}
        {skills && <span className="tl-figures">{skills.length}</span>}
      </h2>
      {list}
    </section>
  );
}

function InstalledSkillCard(props: Pick<SkillSectionProps, 'onOpen' | 'onUninstall'> & { skill: SkillDoc }) {
  const { skill, onOpen, onUninstall } = props;
  const { t } = useTranslation();
  // Kept by skill id, so a failed uninstall is told on the card it belongs to, in place of source
  // and version.
  const failure = useSkillMarketStore(({ uninstallFailures }) => uninstallFailures[skill.id]);
  // Worked out once, for the card and for the item handed to onOpen. There they are spread over
  // the skill's own fields, so the dialog shows the same words as the card.
  const [name, description] = [skillName(skill), skillPurpose(skill)];
  // Whatever isn't marked as the user's counts as built-in.
  const source = t(skill.source === 'user' ? 'marketplace.sourceUser' : 'marketplace.sourceBuiltin');
  return (
    <SkillCard
      isLow
      icon={skill.icon}
      color={skill.color}
      name={name}
      text={description}
      onOpen={() => onOpen({ ...skill, name, description })}
      corner={
        onUninstall && (
          <IconButton label={t('settings.uninstallSkill')} onClick={() => onUninstall(skill)}>
            <Trash2 size={16} />
          </IconButton>
        )
      }
      footer={
        <>
          {failure === undefined ? (
            <span className="tl-one-line">
              {skill.version ? `${source} · v${skill.version.replace(/^v/, '')}` : source}
            </span>
          ) : (
            <span className="skill-card__error tl-few-lines" role="alert" title={failure}>
              {t('marketplace.uninstallFailedWhy', { reason: failure })}
            </span>
          )}
          <Installed />
        </>
      }
    />
  );
}

/** Only a damaged installation comes without any skill. */
function DefaultPack() {
  const { t } = useTranslation();
  // Holds the course of the download. The count is read in the installed state and the reason in
  // the failed one, each after its state has been checked. The button is disabled while
  // downloading, so a second download can't be started from it.
  const pack = useSkillMarketStore((state) => state.defaultPack);
  const isDownloading = pack.state === 'downloading';
  return (
    <section className="skill-section skill-default-pack tl-card">
      <p>{t('settings.noSkillsInstalled')}</p>
      <Button
        tone="primary"
        disabled={isDownloading}
        onClick={() => void useSkillMarketStore.getState().downloadDefaults()}
      >
        {t(isDownloading ? 'common.downloading' : 'settings.downloadDefaultSkills')}
      </Button>
      {pack.state === 'installed' && (
        <Notice tone="success">{t('marketplace.defaultsInstalled', { count: pack.count })}</Notice>
      )}
      {pack.state === 'failed' && <Notice tone="danger">{pack.reason}</Notice>}
    </section>
  );
}

function Tools({ tools, onOpen }: { tools: readonly ToolCapability[]; onOpen: OnOpen }) {
  const { t } = useTranslation();
  return (
    <section className="skill-section">
      <h2>
        {t('settings.builtinTools')}
        <span className="tl-figures">{tools.length}</span>
        <small>{t('settings.builtinToolsDesc')}</small>
      </h2>
      <SkillGrid skills={tools}>
        {(tool) => (
          <SkillCard
            isLow
            icon={tool.icon}
            color={tool.color}
            name={tool.name}
            text={tool.description}
            onOpen={() => onOpen(tool)}
            footer={
              <>
                <ToolTagList ids={tool.runtimeIds} />
                <span>{t('settings.builtinBadge')}</span>
              </>
            }
          />
        )}
      </SkillGrid>
    </section>
  );
}

/**
 * How many ids a tool's card spells out. Of five ids three are shown, followed by "+2"; with three
 * or fewer there is no number.
 */
const SHOWN_IDS = 3;

function ToolTagList({ ids }: { ids: readonly string[] }) {
  return (
    <span className="skill-card__tools">
      <span className="tl-one-line">
        {ids.slice(0, SHOWN_IDS).map((id) => (
          <code key={id}>{id}</code>
        ))}
      </span>
      {ids.length > SHOWN_IDS && <span>+{ids.length - SHOWN_IDS}</span>}
    </span>
  );
}
