import { getMainWindow } from '../../shell';

let foregroundProjectId: string | null = null;

/** The project that the user has in front, as the latest window told; null for none. */
export function setForegroundProject(projectId: string | null): void {
  foregroundProjectId = projectId;
}

/** Only its replies stream to the windows in full. */
export function isForegroundProject(projectId: string): boolean {
  return projectId === foregroundProjectId;
}

/** The project in front needs no notice: its window shows what happens, unless it is hidden. */
export function isInSight(projectId: string): boolean {
  return isForegroundProject(projectId) && (getMainWindow()?.isVisible() ?? false);
}
