import { changeOrigins, readOrigins } from '../../projects';

/**
 * Remembers that the user is asked about a file of the plan, or has said yes to it; without a name to all. A stop, or the
 * end of the program, leaves a question open, and what comes next would build on something that he has not approved.
 */
export async function keepApproval(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  { fileName, isOpen }: { fileName?: string; isOpen: boolean },
): Promise<void> {
  const isMeant = (name: string) => fileName === undefined || name === fileName;
  const known = Object.entries(await readOrigins(projectId, episodeId));
  if (!known.some(([name, origin]) => isMeant(name) && Boolean(origin.isOpen) !== isOpen)) return;
  await changeOrigins(
    projectId,
    episodeId,
    (origins) =>
      Object.fromEntries(
        Object.entries(origins).map(([name, origin]) => [
          name,
          isMeant(name) ? { ...origin, isOpen: isOpen || undefined } : origin,
        ]),
      ) as typeof origins,
  );
}

/** The plan files that the user was asked about, and has not approved. */
export async function listOpenApprovals(projectId: string, episodeId?: string): Promise<string[]> {
  const origins = await readOrigins(projectId, episodeId);
  return Object.keys(origins).filter((name) => origins[name]?.isOpen);
}
