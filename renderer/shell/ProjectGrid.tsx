import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronDown, Plus } from 'lucide-react';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { create } from 'zustand';
import type { ProjectRecord } from '../../common/project';
import { useTranslation } from '../language';
import { sortNewestFirst, useProjectStore } from '../stores';
import { Button, joinClassNames } from '../widgets';
import { DeleteProjectDialog } from './DeleteProjectDialog';
import { ProjectCard } from './ProjectCard';
import { useOpenProject } from './useOpenProject';
import './ProjectGrid.css';

const CARD_WIDTH = 168;
const CARD_HEIGHT = 148;
const GAP = 8;

/** How many cards stand side by side; they share what is left over. */
function countColumns(width: number): number {
  return Math.max(1, Math.floor((width + GAP) / (CARD_WIDTH + GAP)));
}

/** Outlives the grid, which goes while a project is open. */
const useShowAll = create(() => false);

/** The recent projects behind the card that creates one; on demand all of them. */
export function ProjectGrid({ scroller }: { scroller: HTMLElement | null }) {
  const { t } = useTranslation();
  const { openProject, openingId } = useOpenProject();
  const projectList = useProjectStore((state) => state.projectList);
  const projects = useMemo(() => sortNewestFirst(projectList), [projectList]);
  const showAll = useShowAll();
  const [renaming, setRenaming] = useState<ProjectRecord | null>(null);
  const [deleting, setDeleting] = useState<ProjectRecord | null>(null);
  const grid = useRef<HTMLDivElement>(null);
  const { columns, top } = useGridPlace(grid, scroller);

  const isEmpty = projects.length === 0;
  const recent = Math.max(1, columns - 1);
  const shown = showAll ? projects : projects.slice(0, recent);
  // Only the rows in sight are drawn: a studio collects a thousand projects.
  const rows = useVirtualizer({
    count: Math.ceil((shown.length + 1) / columns),
    getScrollElement: () => scroller,
    estimateSize: () => CARD_HEIGHT,
    gap: GAP,
    overscan: 3,
    scrollMargin: top,
  });

  return (
    <section className="project-list-recent">
      <header className="project-grid__head">
        <h2>{t('projects.personalRecentProjects')}</h2>
        {projects.length > recent && (
          <Button tone="quiet" aria-expanded={showAll} onClick={() => useShowAll.setState(!showAll)}>
            {t('projects.viewAllProjects')}
            <span className="project-grid__count" aria-hidden>
              {projects.length}
            </span>
            <ChevronDown size={14} className={showAll ? 'project-grid__chevron--up' : undefined} />
          </Button>
        )}
      </header>
      <div ref={grid} className="project-grid" style={{ height: rows.getTotalSize() }}>
        {rows.getVirtualItems().map((row) => (
          <div
            key={row.key}
            className="project-grid__row"
            style={{
              gap: GAP,
              height: CARD_HEIGHT,
              gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
              transform: `translateY(${row.start - top}px)`,
            }}
          >
            {row.index === 0 && (
              <button
                type="button"
                className={joinClassNames('project-grid__create', isEmpty && 'project-grid__create--first')}
                style={isEmpty ? { gridColumn: `span ${Math.min(3, columns)}` } : undefined}
                onClick={() => useProjectStore.getState().setShowCreateDialog(true)}
              >
                <Plus size={20} strokeWidth={1.6} />
                <span>{t('projects.startCreating')}</span>
                {isEmpty && <small className="project-grid__hint">{t('projects.noProjectsDesc')}</small>}
              </button>
            )}
            {shown
              .slice(Math.max(0, row.index * columns - 1), (row.index + 1) * columns - 1)
              .map((project) => (
                <ProjectCard
                  key={project.id}
                  project={project}
                  // Its new name ends it: the card moves then, and its field would take the focus anew.
                  isRenaming={renaming?.id === project.id && renaming.topic === project.topic}
                  isOpening={openingId === project.id}
                  onOpen={openProject}
                  onRename={setRenaming}
                  onDelete={setDeleting}
                />
              ))}
          </div>
        ))}
      </div>
      {deleting && (
        <DeleteProjectDialog
          project={deleting}
          // A dialog that was left while it deleted calls this late: the next one may be open by then.
          onClose={() => setDeleting((open) => (open === deleting ? null : open))}
        />
      )}
    </section>
  );
}

/** The grid's columns, and how far below the top of the scrolled page it begins. */
function useGridPlace(grid: React.RefObject<HTMLElement | null>, scroller: HTMLElement | null) {
  const [place, setPlace] = useState(() => ({ columns: countColumns(window.innerWidth - 48), top: 0 }));
  useLayoutEffect(() => {
    const element = grid.current;
    if (!element || !scroller) return;
    const measure = () => {
      const box = element.getBoundingClientRect();
      const top = box.top - scroller.getBoundingClientRect().top + scroller.scrollTop;
      const columns = countColumns(box.width);
      setPlace((last) => (last.columns === columns && last.top === top ? last : { columns, top }));
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    // Banners above it load later and push it down.
    if (element.parentElement?.parentElement) observer.observe(element.parentElement.parentElement);
    return () => observer.disconnect();
  }, [grid, scroller]);
  return place;
}
