let foregroundProjectId: string | null = null;

/** The project that the user has in front, as the latest window told; null for none. */
export function setForegroundProject(projectId: string | null): void {
  foregroundProjectId = projectId;
}

/** Only its replies stream to the windows in full, and it needs no notices. */
export function isForegroundProject(projectId: string): boolean {
  return projectId === foregroundProjectId;
}
