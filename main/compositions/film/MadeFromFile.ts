import { z } from 'zod';
import { tryParseJson } from '../../../common/json';
import { ASPECT_RATIOS } from '../../../common/visualSpec';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { resolveInWorkspace } from '../../projects';

/**
 * What a workspace's cut and film were made from, each thing by its fingerprint: times tell little, since everybody
 * saves the canvas and a medium that is copied is as new as one that was made.
 */
const madeFromSchema = z.object({
  /** What the canvas held when the editor last looked at it. */
  cut: z
    .object({
      /** When its editor began, in milliseconds. */
      at: z.number().optional(),
      media: z.array(z.string()),
      lines: z.string(),
      /** What is seen in the shots that the page draws itself. */
      drawn: z.string().optional(),
      /** The lengths of the sounds, by address. */
      sounds: z.record(z.string(), z.number()).optional(),
      /** That of the project. */
      frame: z.enum(ASPECT_RATIOS).optional(),
    })
    .optional(),
  /** The page and its files when the rendering of this film began. */
  film: z.object({ film: z.string(), page: z.string(), files: z.array(z.string()) }).optional(),
});
export type MadeFrom = z.infer<typeof madeFromSchema>;

/** Beside the films, where the windows hear of its changes. */
const fileIn = (workspace: string) => resolveInWorkspace(workspace, 'exports', '.made-from.json');

export async function readMadeFrom(workspace: string): Promise<MadeFrom> {
  const read = async () => readTextIfThere(fileIn(workspace));
  const text = await read().catch(() => undefined);
  return madeFromSchema.safeParse(tryParseJson(text ?? '')).data ?? {};
}

export async function keepMadeFrom(workspace: string, part: MadeFrom): Promise<void> {
  const file = fileIn(workspace);
  return withKeyedLock(file, async () => {
    await writeJsonAtomic(file, { ...(await readMadeFrom(workspace)), ...part });
  });
}
