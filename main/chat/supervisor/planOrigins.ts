import { createHash } from 'node:crypto';
import { z } from 'zod';
import { collectCanvasNodes, collectStoryboardShots, parseCanvasDocument } from '../../../common/canvas';
import { tryParseJson } from '../../../common/json';
import { parseStageDocument } from '../../../common/pipeline';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import { fileOf, findPlace, readPlanArtifact } from '../../projects';
import { collectPlanFileStatus } from './planFiles';

/** What a plan file held when its agent wrote it, and what the earlier ones held then. By file name. */
const originsSchema = z.record(
  z.string(),
  z.object({ own: z.string(), from: z.record(z.string(), z.string()) }),
);
type Origins = z.infer<typeof originsSchema>;

const CANVAS = 'canvas.json';
const nameOf = (path: string) => path.slice(path.lastIndexOf('/') + 1);

/** Remembers from which versions of the earlier plan files an agent has just written one. */
export async function keepPlanOrigin(
  projectId: string,
  fileName: string,
  episodeId: string | undefined,
): Promise<void> {
  const prints = await readPrints(projectId, episodeId);
  const own = prints.get(fileName);
  if (!own) return;
  const names = [...prints.keys()];
  const from = Object.fromEntries([...prints].slice(0, names.indexOf(fileName)));
  const path = await originsPath(projectId, episodeId);
  await withKeyedLock(path, async () => {
    const origins = { ...(await readOrigins(path)), [fileName]: { own, from } };
    // Whoever writes the shots anew has seen what the user made of them on the canvas.
    const canvas = fileName === 'storyboard.md' ? origins[CANVAS] : undefined;
    if (canvas) origins[CANVAS] = { ...canvas, own: prints.get(CANVAS) ?? canvas.own };
    await writeJsonAtomic(path, origins);
  });
}

/**
 * Which plan files were changed after others were made from them, and which those are; nothing while all fit together.
 * Times cannot tell: each finished medium writes the canvas.
 */
export async function describePlanChanges(
  projectId: string,
  episodeId?: string,
): Promise<string | undefined> {
  const origins = await readOrigins(await originsPath(projectId, episodeId)).catch((): Origins => ({}));
  if (Object.keys(origins).length === 0) return undefined;
  const prints = await readPrints(projectId, episodeId);
  const isByUser = (name: string) => origins[name] !== undefined && origins[name].own !== prints.get(name);
  const lines = [...prints].flatMap(([name, print]) => {
    const later = Object.entries(origins).flatMap(([other, { from }]) =>
      prints.has(other) && from[name] !== undefined && from[name] !== print ? other : [],
    );
    const who = isByUser(name) ? '用户改过' : '已更新';
    return later.length > 0 ? [`- ${name} ${who}，${later.join('、')} 仍基于它的旧版本`] : [];
  });
  if (isByUser(CANVAS)) lines.push('- 用户在画布上改过镜头（canvas.json），storyboard.md 里还是旧的镜头');
  if (lines.length === 0) return undefined;
  return [
    '规划文件之间有不一致：',
    ...lines,
    '改动这些文件时以用户改过的内容为准，不要改回去；与用户这次的要求有关时，说明哪些还没跟上，并提出同步更新。',
  ].join('\n');
}

async function originsPath(projectId: string, episodeId?: string): Promise<string> {
  return fileOf(await findPlace(projectId, episodeId), '.plan-origins.json').absolutePath;
}

async function readOrigins(path: string): Promise<Origins> {
  return originsSchema.safeParse(tryParseJson((await readTextIfThere(path)) ?? '')).data ?? {};
}

/** By name, in the order of planning. */
async function readPrints(projectId: string, episodeId?: string): Promise<Map<string, string>> {
  const files = await collectPlanFileStatus(projectId, episodeId);
  const prints = new Map<string, string>();
  for (const name of files.map(({ file }) => nameOf(file))) {
    const { content } = await readPlanArtifact(projectId, name, { episodeIdHint: episodeId });
    if (content) prints.set(name, printOf(name, content));
  }
  return prints;
}

/** Of a canvas only the shots count: everything else in it changes with each medium. */
function printOf(name: string, content: string): string {
  const shots = () =>
    collectCanvasNodes(parseCanvasDocument(content)?.nodes)
      .flatMap(collectStoryboardShots)
      .map(({ id, scene, description, dialogue, duration }) => [id, scene, description, dialogue, duration]);
  // What the stages keep in the header of a document is no part of the plan.
  const text = name === CANVAS ? JSON.stringify(shots()) : parseStageDocument(content).content.trim();
  return createHash('sha256').update(text).digest('hex').slice(0, 24);
}
