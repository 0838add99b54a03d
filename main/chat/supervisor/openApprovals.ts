import { changeOrigins, type Origins, readOrigins } from '../../projects';

/**
 * Remembers that the user is asked about a file of the plan, or has said yes to it; without a name to all. A stop, or the
 * end of the program, leaves a question open, and what comes next would build on something that he has not approved.
 */
export async function keepApproval(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  { fileName, isOpen }: { fileName?: string; isOpen: boolean },
): Promise<void> {
  const isMeant = (name: string) => fileName === undefined || name === fileName;
  for (const document of fileName ? [fileName] : [undefined, SHARED]) {
    const known = Object.entries(await readOrigins(projectId, episodeId, document));
    if (!known.some(([name, origin]) => isMeant(name) && Boolean(origin.isOpen) !== isOpen)) continue;
    const change = (origins: Origins): Origins =>
      Object.fromEntries(
        Object.entries(origins).map(([name, origin]) => [
          name,
          isMeant(name) ? { ...origin, isOpen: isOpen || undefined } : origin,
        ]),
      );
    await changeOrigins(projectId, episodeId, change, document);
  }
}

/** In a series it is known apart from the files of the episodes. */
const SHARED = 'research.md';

/** The plan files that the user was asked about, and has not approved. */
export async function listOpenApprovals(projectId: string, episodeId?: string): Promise<string[]> {
  const origins = {
    ...(await readOrigins(projectId, episodeId, SHARED)),
    ...(await readOrigins(projectId, episodeId)),
  };
  return Object.keys(origins).filter((name) => origins[name]?.isOpen);
}
