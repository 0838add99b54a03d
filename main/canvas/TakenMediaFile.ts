import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { z } from 'zod';
import type { GraphNode } from '../../common/canvas';
import { tryParseJson } from '../../common/json';
import { writeJsonAtomic } from '../../platform/files';
import { readInWorkspace } from '../projects';

/** A medium that a canvas had before it was rebuilt. */
export interface TakenMedium {
  /** What it was to show or to say. */
  key: string;
  node: GraphNode;
  /** Of its file. */
  print: string;
}

const takenMediaSchema = z.array(
  z.object({
    key: z.string(),
    node: z.looseObject({ id: z.string(), data: z.record(z.string(), z.unknown()).optional() }),
    print: z.string(),
  }),
);

const FILE = '.taken-media.json';

/** What an earlier program has left; nothing once the canvas is whole. */
export async function readTakenMedia(
  canvasPath: string,
  isHalfBuilt: () => Promise<boolean>,
): Promise<TakenMedium[]> {
  const folder = dirname(canvasPath);
  const text = await readInWorkspace(folder, FILE).catch(() => undefined);
  if (text === undefined) return [];
  if (await isHalfBuilt())
    return (takenMediaSchema.safeParse(tryParseJson(text)).data ?? []) as TakenMedium[];
  await rm(join(folder, FILE), { force: true }).catch(console.warn);
  return [];
}

/** Under the lock of the canvas. */
export async function writeTakenMedia(canvasPath: string, media: readonly TakenMedium[]): Promise<void> {
  // Without it they are known until the program ends.
  await writeJsonAtomic(join(dirname(canvasPath), FILE), media).catch(console.warn);
}
