import { createHash } from 'node:crypto';
import { z } from 'zod';
import { tryParseJson } from '../../../common/json';
import { parseStageDocument } from '../../../common/pipeline';
import type { VisualSpec } from '../../../common/visualSpec';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { fileOf, findPlace } from '../record/placeFiles';

export const ORIGINS_FILE_NAME = '.plan-origins.json';

/** What a plan file held when its agent wrote it, and what the earlier ones held then. By file name. */
const originsSchema = z.record(
  z.string(),
  z.object({
    own: z.string(),
    from: z.record(z.string(), z.string()),
    /** The user was asked about the file, and has not said yes. */
    isOpen: z.literal(true).optional(),
    /** The user has given the text a form of his own, which its agent has kept. */
    isFree: z.literal(true).optional(),
  }),
);
export type Origins = z.infer<typeof originsSchema>;

async function pathOf(projectId: string, episodeId?: string): Promise<string> {
  return fileOf(await findPlace(projectId, episodeId), ORIGINS_FILE_NAME).absolutePath;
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

/** What the stages keep in the header of a document is no part of the plan. */
export const printOfDocument = (text: string) => printOf(parseStageDocument(text).content.trim());

/** What prompts and canvas are made for. */
export const printOfLook = ({ aspectRatio, style, promptAnchor, notes = '' }: VisualSpec) =>
  printOf(JSON.stringify([aspectRatio, style, promptAnchor, notes]));

export function printOf(text: string): string {
  return createHash('sha256').update(text).digest('hex').slice(0, 24);
}
