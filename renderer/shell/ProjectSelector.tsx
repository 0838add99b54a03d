/*
 * Shows the open project's name as the trigger of a menu, with a rename button beside it. The menu
 * lists the newest projects with their run badges, then the ways to all projects and to a new one.
 * Its entries are built only while it is open, and renaming replaces the whole control with a text
 * field until that reports it is done.
 */
import { ChevronDown, LayoutGrid, Pencil, Plus } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { ProjectRecord } from '../../common/project';
import { TopicInput, useOpenProject } from '../home';
import { useTranslation } from '../language';
import { getProjectRunBadgeKind, sortNewestFirst, useProjectRunStateStore, useProjectStore } from '../stores';
import { IconButton, Menu, type MenuEntry } from '../widgets';

const RECENT_PROJECTS = 12;

/** Shows and renames the open project, and leads to the others. */
export function ProjectSelector({ project, onGoHome }: { project: ProjectRecord; onGoHome: () => void }) {
  const { t } = useTranslation();
  const { openProject } = useOpenProject();
  const [isRenaming, setIsRenaming] = useState(false);
  const [isOpen, setIsOpen] = useState(false);
  const projectList = useProjectStore((state) => state.projectList);
  const states = useProjectRunStateStore((state) => state.statesByProjectId);
  // What init returns becomes the cleanup of the effect, so the run states are followed only from
  // the opening of the menu until it closes or the selector goes.
  useEffect(() => {
    if (isOpen) return useProjectRunStateStore.getState().init();
  }, [isOpen]);

  // It comes after the hooks, whose order must not change between renders.
  if (isRenaming) {
    return <TopicInput project={project} onDone={() => setIsRenaming(false)} className="top-bar__rename" />;
  }

  function entries(): MenuEntry[] {
    // Sorting comes before the cut: of 30 projects the newest 12 remain. The open project is
    // ticked only if it is among them.
    const recent = sortNewestFirst(projectList)
      .slice(0, RECENT_PROJECTS)
      .map((entry) => {
        // A project without a known run state is looked up as undefined, and without a badge the
        // entry has no hint.
        const badge = getProjectRunBadgeKind(states[entry.id]);
        return {
          key: entry.id,
          label: entry.topic,
          hint: badge && t(`projects.runBadge.${badge}`),
          checked: entry.id === project.id,
          onSelect: () => void openProject(entry.id),
        };
      });
    return [
      { heading: t('projects.personalRecentProjects') },
      ...recent,
      'separator',
      {
        label: t('projects.allProjects'),
        icon: <LayoutGrid size={16} />,
        onSelect: onGoHome,
      },
      {
        label: t('projects.newProject'),
        icon: <Plus size={16} />,
        onSelect: () => useProjectStore.getState().setShowCreateDialog(true),
      },
    ];
  }

  return (
    <>
      <Menu
        onOpenChange={setIsOpen}
        trigger={
          <button
            type="button"
            className="top-bar__project"
            data-topic-of={project.id}
            title={project.topic}
            aria-label={`${project.topic} · ${t('topBar.selectProject')}`}
          >
            <span>{project.topic}</span>
            <ChevronDown size={14} />
          </button>
        }
        entries={isOpen ? entries() : []}
      />
      <IconButton label={t('sidebar.editProject')} onClick={() => setIsRenaming(true)}>
        <Pencil size={16} />
      </IconButton>
    </>
  );
}
