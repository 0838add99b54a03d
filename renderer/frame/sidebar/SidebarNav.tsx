/*
 * Draws one button for each requested view of the active project and marks the one whose route
 * fits the current path. Marking and clicking both turn a view into a route through targetOf, so
 * the two agree; only a click on the canvas goes another way, through openCanvas. The active
 * project and the collapsed state come from the project store, the path from the router.
 */
import { Images, type LucideIcon, MessagesSquare, MonitorPlay, Workflow } from 'lucide-react';
import { useLocation, useNavigate } from 'react-router';
import { type ProjectRecord, placeAtWork } from '../../../common/project';
import { isSeriesProject } from '../../../common/series';
import { useTranslation } from '../../language';
import { getProjectCanvasRoute, openCanvas, SIDEBAR_VIEW_ROUTES, useProjectStore } from '../../stores';
import { RoomButton } from '../RoomButton';

type SidebarView = keyof typeof SIDEBAR_VIEW_ROUTES;

/**
 * Keyed by the route table, so a view added there does not compile until it has an icon and a
 * label here.
 */
const VIEWS: Record<SidebarView, { Icon: LucideIcon; labelKey: string }> = {
  overview: { Icon: MessagesSquare, labelKey: 'sidebar.overview' },
  canvas: { Icon: Workflow, labelKey: 'sidebar.canvas' },
  assets: { Icon: Images, labelKey: 'sidebar.assets' },
  preview: { Icon: MonitorPlay, labelKey: 'sidebar.preview' },
};

/**
 * The order on screen when the caller passes no views. The type does not demand completeness: a
 * new view must be added here by hand to appear by default.
 */
export const SIDEBAR_VIEWS: readonly SidebarView[] = ['overview', 'canvas', 'assets', 'preview'];

/** The way to the pages of the open project. */
export function SidebarNav({ views = SIDEBAR_VIEWS }: { views?: readonly SidebarView[] }) {
  const { t } = useTranslation();
  const { pathname } = useLocation();
  const navigate = useNavigate();
  const project = useProjectStore((state) => state.activeProject);
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  // This return has to stay below the hooks, which React needs in the same order on every drawing.
  if (!project) return null;

  return (
    <nav className="project-sidebar__nav" aria-label={t('sidebar.projects')}>
      {views.map((view) => {
        const { Icon, labelKey } = VIEWS[view];
        return (
          <RoomButton
            key={view}
            label={t(labelKey)}
            showsLabel={!isCollapsed}
            className="sidebar-row"
            aria-current={isActive(view, project, pathname) ? 'page' : undefined}
            // The canvas of a series lies with the rest of its current episode.
            onClick={() =>
              view === 'canvas'
                ? openCanvas(placeAtWork(project), navigate)
                : navigate(targetOf(view, project))
            }
          >
            <Icon size={20} strokeWidth={1.6} />
            {!isCollapsed && <span className="sidebar-row__name">{t(labelKey)}</span>}
          </RoomButton>
        );
      })}
    </nav>
  );
}

function targetOf(view: SidebarView, project: ProjectRecord): string {
  return view === 'canvas' ? getProjectCanvasRoute(project) : SIDEBAR_VIEW_ROUTES[view](project.id);
}

/** An asset's own page belongs to the assets; the canvases of a series are marked in its list of episodes. */
export function isActive(view: SidebarView, project: ProjectRecord, path: string): boolean {
  if (view === 'canvas' && isSeriesProject(project)) return false;
  const target = targetOf(view, project);
  // The slash keeps longer names apart: were the target "/p/assets", then "/p/assets/7" would
  // match but "/p/assets-old" would not.
  return path === target || (view === 'assets' && path.startsWith(`${target}/`));
}
