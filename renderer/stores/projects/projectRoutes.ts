import type { Location, NavigateFunction } from 'react-router';
import { type PlaceFields, type ProjectRecord, placeAtWork } from '../../../common/project';

/** The paths of a project's pages. */
export const projectRoutes = {
  overview: (projectId: string) => `/project/${projectId}`,
  assetPreview: (projectId: string, fileName: string) =>
    `/project/${projectId}/assets/${encodeURIComponent(fileName)}`,
  assets: (projectId: string, filter?: string) =>
    `/project/${projectId}/assets${filter && filter !== 'all' ? `?filter=${encodeURIComponent(filter)}` : ''}`,
  preview: (projectId: string) => `/project/${projectId}/preview`,
  canvas: (projectId: string) => `/project/${projectId}/canvas`,
  episodeCanvas: (projectId: string, episodeId: string) =>
    `/project/${projectId}/episodes/${episodeId}/canvas`,
  stage: (projectId: string) => `/project/${projectId}/stage`,
  characters: (projectId: string) => `/project/${projectId}/characters`,
  locations: (projectId: string) => `/project/${projectId}/locations`,
  seriesOverview: (projectId: string) => `/project/${projectId}/series-overview`,
  seriesBible: (projectId: string) => `/project/${projectId}/series-bible`,
  visualSpec: (projectId: string) => `/project/${projectId}/visual-spec`,
  file: (projectId: string, path: string) => `/project/${projectId}/file?path=${encodeURIComponent(path)}`,
} as const;

/** The patterns under which the pages are mounted, tried in this order. */
export const PROJECT_ROUTE_PATTERNS = {
  overview: '/project/:projectId',
  assetPreview: '/project/:projectId/assets/:fileName',
  assets: '/project/:projectId/assets',
  preview: '/project/:projectId/preview',
  canvas: '/project/:projectId/canvas',
  episodeCanvas: '/project/:projectId/episodes/:episodeId/canvas',
  stage: '/project/:projectId/stage',
  characters: '/project/:projectId/characters',
  locations: '/project/:projectId/locations',
  seriesOverview: '/project/:projectId/series-overview',
  seriesBible: '/project/:projectId/series-bible',
  visualSpec: '/project/:projectId/visual-spec',
  file: '/project/:projectId/file',
} as const satisfies Record<keyof typeof projectRoutes, string>;

export const SIDEBAR_VIEW_ROUTES = {
  overview: projectRoutes.overview,
  canvas: projectRoutes.canvas,
  assets: (projectId: string) => projectRoutes.assets(projectId),
  preview: projectRoutes.preview,
} as const;

export function isEpisodeCanvasPath(path: string, projectId: string, episodeId: string): boolean {
  return path === projectRoutes.episodeCanvas(projectId, episodeId);
}

/** The canvas page of a project as a whole: a series shows the one of its current episode. */
export function getProjectCanvasRoute(project: ProjectRecord): string {
  return canvasRoute(placeAtWork(project));
}

function canvasRoute({ projectId, episodeId }: PlaceFields): string {
  return episodeId ? projectRoutes.episodeCanvas(projectId, episodeId) : projectRoutes.canvas(projectId);
}

/** Shows the canvas itself; the page of an episode would begin with its script. */
export function openCanvas(place: PlaceFields, navigate: NavigateFunction): void {
  void navigate(canvasRoute(place), { state: { tab: 'canvas' } });
}

/** Shows the film of a place, whichever episode the project's own preview page is at. */
export function openFilm(place: PlaceFields, navigate: NavigateFunction): void {
  if (place.episodeId) void navigate(canvasRoute(place), { state: { tab: 'preview' } });
  else void navigate(projectRoutes.preview(place.projectId));
}

/** Whether the page at this location shows it. */
export function isFilmOpen(
  place: PlaceFields,
  { pathname, state }: Pick<Location, 'pathname' | 'state'>,
): boolean {
  if (pathname === projectRoutes.preview(place.projectId)) return true;
  return place.episodeId !== undefined && pathname === canvasRoute(place) && state?.tab === 'preview';
}
