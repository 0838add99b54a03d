export { dataOf } from './dataOf';
export { openToolWindowByKey } from './openToolWindow';
export {
  getProjectCanvasRoute,
  isEpisodeCanvasPath,
  PROJECT_ROUTE_PATTERNS,
  projectRoutes,
  SIDEBAR_VIEW_ROUTES,
} from './projectRoutes';
export * from './useProjectStore';
export { patchVisualSpec, readVisualSpec } from './visualSpec';
