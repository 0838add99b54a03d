/*
 * Stacks the parts of the sidebar in a scrolling area, with the fold button in a footer that stays
 * outside it. Width and folded state live in the project store, so the series, editing and
 * document parts read the same flag and turn into icons by themselves. While the sidebar is
 * collapsed, the inline width and the resize handle are both left out.
 */
import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { useRef } from 'react';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import { IconButton } from '../../widgets';
import { ResizeHandle } from '../ResizeHandle';
import { ProjectDocumentList } from './ProjectDocumentList';
import { SeriesNavigator } from './SeriesNavigator';
import { SidebarEditingMenu } from './SidebarEditingMenu';
import { SidebarNav } from './SidebarNav';
import { useLeaveSidebar } from './useLeaveSidebar';
import './ProjectSidebar.css';

/** Beside the pages of the open project: the way between them, and its documents. Collapsed, only icons stay. */
export function ProjectSidebar() {
  const { t } = useTranslation();
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  const width = useProjectStore((state) => state.leftSidebarWidth);
  // Selects a boolean and not the project, so edits to the project do not redraw the whole frame.
  const hasProject = useProjectStore((state) => state.activeProject !== null);
  const sidebar = useRef<HTMLElement>(null);
  const isOver = useLeaveSidebar(sidebar);
  // Stands after the hooks, because React needs the same hooks in the same order at every render.
  if (!hasProject) return null;
  // Actions are read without a subscription, since nothing drawn here depends on them.
  const { toggleSidebar, setLeftSidebarWidth } = useProjectStore.getState();

  return (
    <aside
      ref={sidebar}
      className="project-sidebar"
      aria-label={t('sidebar.label')}
      data-collapsed={isCollapsed || undefined}
      data-over={isOver || undefined}
      style={isCollapsed ? undefined : { width }}
    >
      <div className="project-sidebar__scroll">
        <SidebarNav />
        <SeriesNavigator />
        <SidebarEditingMenu />
        <ProjectDocumentList />
      </div>
      <footer className="project-sidebar__foot">
        <IconButton
          label={t('sidebar.toggleSidebar')}
          className="tl-button--fold"
          aria-expanded={!isCollapsed}
          onClick={toggleSidebar}
        >
          {isCollapsed ? <PanelLeftOpen size={16} /> : <PanelLeftClose size={16} />}
        </IconButton>
      </footer>
      {!isCollapsed && <ResizeHandle edge="right" width={width} onResize={setLeftSidebarWidth} />}
    </aside>
  );
}
