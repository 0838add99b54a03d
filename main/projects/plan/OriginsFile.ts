import { createHash } from 'node:crypto';
import { z } from 'zod';
import { tryParseJson } from '../../../common/json';
import { parseStageDocument } from '../../../common/pipeline';
import { documentPlace, episodeOf, placeAtWork, wholeSeries } from '../../../common/project';
import type { VisualSpec } from '../../../common/visualSpec';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { fileOf } from '../record/placeFiles';
import { readProjectById } from '../record/projectRecord';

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

/** What is known of a document lies beside it: all episodes share the research. */
async function pathOf(projectId: string, episodeId?: string, document?: string): Promise<string> {
  const project = { ...(await readProjectById(projectId)), id: projectId };
  const place = placeAtWork(project, episodeId);
  const isShared = document && episodeOf(place) && !documentPlace(place, document).episodeId;
  return fileOf(isShared ? wholeSeries(projectId) : place, ORIGINS_FILE_NAME).absolutePath;
}

const readIn = async (path: string): Promise<Origins> =>
  originsSchema.safeParse(tryParseJson((await readTextIfThere(path)) ?? '')).data ?? {};

/** Of the files of an episode; with the name of a `document`, those among which that is known. */
export async function readOrigins(
  projectId: string,
  episodeId?: string,
  document?: string,
): Promise<Origins> {
  return readIn(await pathOf(projectId, episodeId, document));
}

export async function changeOrigins(
  projectId: string,
  episodeId: string | undefined,
  change: (origins: Origins) => Origins,
  document?: string,
): Promise<void> {
  const path = await pathOf(projectId, episodeId, document);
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
