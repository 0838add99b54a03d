import { z } from 'zod';
import { tryParseJson } from '../../../common/json';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { fileOf, findPlace } from '../../projects';

/** What a plan file held when its agent wrote it, and what the earlier ones held then. By file name. */
const originsSchema = z.record(
  z.string(),
  z.object({
    own: z.string(),
    from: z.record(z.string(), z.string()),
    /** The user was asked about the file, and has not said yes. */
    isOpen: z.literal(true).optional(),
  }),
);
export type Origins = z.infer<typeof originsSchema>;

async function pathOf(projectId: string, episodeId?: string): Promise<string> {
  return fileOf(await findPlace(projectId, episodeId), '.plan-origins.json').absolutePath;
}

const readIn = async (path: string): Promise<Origins> =>
  originsSchema.safeParse(tryParseJson((await readTextIfThere(path)) ?? '')).data ?? {};

export async function readOrigins(projectId: string, episodeId?: string): Promise<Origins> {
  return readIn(await pathOf(projectId, episodeId));
}

export async function changeOrigins(
  projectId: string,
  episodeId: string | undefined,
  change: (origins: Origins) => Origins,
): Promise<void> {
  const path = await pathOf(projectId, episodeId);
  await withKeyedLock(path, async () => writeJsonAtomic(path, change(await readIn(path))));
}
