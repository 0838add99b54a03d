import { useVirtualizer } from '@tanstack/react-virtual';
import { ChevronDown, Plus } from 'lucide-react';
import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import { create } from 'zustand';
import type { ProjectRecord } from '../../common/project';
import { useTranslation } from '../language';
import { sortNewestFirst, useProjectStore } from '../stores';
import { Button } from '../widgets';
import { DeleteProjectDialog } from './DeleteProjectDialog';
import { ProjectCard } from './ProjectCard';
import { useOpenProject } from './useOpenProject';
import './ProjectGrid.css';

const CARD_WIDTH = 168;
const CARD_HEIGHT = 186;
const GAP = 8;

/** How many cards stand side by side; they share what is left over. */
function countColumns(width: number): number {
  return Math.max(1, Math.floor((width + GAP) / (CARD_WIDTH + GAP)));
}

/** What the user has chosen; nothing yet means: all, when they hide nothing. Outlives the grid, which goes while a project is open. */
const useShowAll = create<{ chosen?: boolean }>(() => ({}));

interface ProjectGridProps {
  scroller: HTMLElement | null;
  /** Nothing follows on the page: room that is not filled with projects stays empty. */
  isLast: boolean;
}

/** The recent projects behind the card that creates one; on demand all of them. */
export function ProjectGrid({ scroller, isLast }: ProjectGridProps) {
  const { t } = useTranslation();
  const { openProject, openingId } = useOpenProject();
  const projectList = useProjectStore((state) => state.projectList);
  // A press must not meet another project than the eye has chosen: until the order is known there are no cards.
  const isAwaited = useProjectStore((state) => state.isListAwaited);
  const projects = useMemo(() => sortNewestFirst(projectList), [projectList]);
  const [renaming, setRenaming] = useState<ProjectRecord | null>(null);
  const [deleting, setDeleting] = useState<ProjectRecord | null>(null);
  const grid = useRef<HTMLDivElement>(null);
  const { columns, top, room } = useGridPlace(grid, scroller);
  const allRows = Math.ceil((projects.length + 1) / columns);
  const showAll = useShowAll().chosen ?? (isLast || allRows * (CARD_HEIGHT + GAP) <= room);
  const recent = Math.max(1, columns - 1);
  const shown = showAll ? projects : projects.slice(0, recent);
  // Only the rows in sight are drawn: a studio collects a thousand projects.
  const rows = useVirtualizer({
    count: Math.ceil((shown.length + 1) / columns),
    getScrollElement: () => scroller,
    estimateSize: () => CARD_HEIGHT,
    gap: GAP,
    overscan: 2,
    scrollMargin: top,
  });

  return (
    <section className="project-list-recent">
      <header className="home-section__head">
        <h2>{t('projects.personalRecentProjects')}</h2>
        {projects.length > recent && (
          <Button
            tone="quiet"
            className="tl-button--fold"
            aria-expanded={showAll}
            onClick={() => useShowAll.setState({ chosen: !showAll })}
          >
            {t('projects.viewAllProjects')}
            <span className="tl-figures" aria-hidden>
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
                className="project-grid__create"
                onClick={() => useProjectStore.getState().setShowCreateDialog(true)}
              >
                <span className="project-grid__plus">
                  <Plus size={20} />
                </span>
                {t('projects.startCreating')}
              </button>
            )}
            {shown
              .slice(Math.max(0, row.index * columns - 1), (row.index + 1) * columns - 1)
              .map((project) =>
                isAwaited ? (
                  <span key={project.id} className="project-grid__coming" />
                ) : (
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
                ),
              )}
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

/** The grid's columns, how far below the top of the scrolled page it begins, and how much of the window is left for it. */
function useGridPlace(grid: React.RefObject<HTMLElement | null>, scroller: HTMLElement | null) {
  const [place, setPlace] = useState(() => ({
    columns: countColumns(window.innerWidth - 48),
    top: 0,
    room: 0,
  }));
  useLayoutEffect(() => {
    const element = grid.current;
    if (!element || !scroller) return;
    const measure = () => {
      const box = element.getBoundingClientRect();
      const top = box.top - scroller.getBoundingClientRect().top + scroller.scrollTop;
      const columns = countColumns(box.width);
      const room = scroller.clientHeight - top;
      setPlace((last) =>
        last.columns === columns && last.top === top && last.room === room ? last : { columns, top, room },
      );
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    observer.observe(scroller);
    // Banners above it load later and push it down.
    if (element.parentElement?.parentElement) observer.observe(element.parentElement.parentElement);
    return () => observer.disconnect();
  }, [grid, scroller]);
  return place;
}
