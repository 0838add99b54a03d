import { dirname, join } from 'node:path';
import { z } from 'zod';
import {
  type AgentWords,
  findUnused,
  findUserWords,
  parseCanvasDocument,
  type WordChange,
} from '../../common/canvas';
import { tryParseJson } from '../../common/json';
import { readTextIfThere, writeJsonAtomic } from '../../platform/files';
import { locateCanvas, readInWorkspace } from '../projects';

const agentWordsSchema = z.record(z.string(), z.looseObject({ id: z.string() }));

const FILE = '.agent-words.json';

/** Nothing for a canvas that no agent has written yet, or an earlier version. */
export async function readAgentWords(canvasPath: string): Promise<AgentWords | undefined> {
  const text = await readInWorkspace(dirname(canvasPath), FILE);
  return agentWordsSchema.safeParse(tryParseJson(text ?? '')).data;
}

/** Under the lock of the canvas. */
export async function writeAgentWords(canvasPath: string, words: AgentWords): Promise<void> {
  // Without it the next agent may overwrite what the user changes; the canvas itself is written.
  await writeJsonAtomic(join(dirname(canvasPath), FILE), words).catch(console.warn);
}

/** What the user has changed on a canvas since agents last wrote it. */
export async function listUserWords(projectId: string, episodeId?: string): Promise<WordChange[]> {
  const { absolutePath } = await locateCanvas(projectId, episodeId);
  const known = await readAgentWords(absolutePath);
  const canvas = known && parseCanvasDocument((await readTextIfThere(absolutePath)) ?? '');
  if (!canvas) return [];
  const unused = findUnused(canvas);
  return findUserWords(known, canvas.nodes).filter(({ nodeId }) => !unused.has(nodeId));
}
