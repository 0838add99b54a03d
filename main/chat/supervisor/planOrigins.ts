import { baseNameOf } from '../../../common/paths';
import { getPlanArtifactSpec, isPlanMarkdownPath, type PlanPrimitiveId } from '../../../common/storyboard';
import { VISUAL_SPEC_FILE_NAME } from '../../../common/visualSpec';
import { describeWordChanges, isHalfBuilt, listLeftOutShots, listUserWords } from '../../canvas';
import {
  changeOrigins,
  isOfFreeForm,
  type Origins,
  printOf,
  printOfDocument,
  printOfLook,
  readOrigins,
  readPlanArtifact,
  readVisualSpec,
} from '../../projects';
import type { BriefedFiles } from '../../tools';
import { collectPlanFileStatus } from './planFiles';

const CANVAS = 'canvas.json';
/** This file and the later ones are written for the frame and the look of the project, which the user may change, too. */
const FIRST_WITH_PICTURES = 'assets-prompts.md';

/** The plan files as an agent knows them, which the user may change while it works. */
export interface KnownFiles {
  printOf(name: string): string | undefined;
}

/** As they stand when an agent gets its briefing. The texts, by path, are renewed as it hears of changes. */
export async function readKnownFiles(
  projectId: string,
  episodeId: string | undefined,
  step: PlanPrimitiveId,
): Promise<KnownFiles & { texts: BriefedFiles }> {
  const prints = await readPrints(projectId, episodeId);
  const own = getPlanArtifactSpec(step)?.fileName;
  const texts: BriefedFiles = new Map();
  const paths = new Map<string, string>();
  // The research of a series is none of an episode's files, and its script is written from it all the same.
  for (const name of new Set(['research.md', ...prints.keys()])) {
    if (name === own) break;
    if (!isPlanMarkdownPath(name)) continue;
    const { content, absolutePath } = await readPlanArtifact(projectId, name, { episodeIdHint: episodeId });
    if (content === undefined) continue;
    texts.set(absolutePath, content);
    paths.set(name, absolutePath);
  }
  const textOfFile = (name: string) => texts.get(paths.get(name) ?? '');
  return {
    texts,
    printOf: (name) => {
      const text = textOfFile(name);
      return text === undefined ? prints.get(name) : printOfDocument(text);
    },
  };
}

/**
 * Remembers from which versions of the earlier plan files an agent has just written one, or has found that it fits them
 * as it stands.
 */
export async function keepPlanOrigin(
  projectId: string,
  fileName: string,
  episodeId: string | undefined,
  { isUnchanged = false, known }: { isUnchanged?: boolean; known?: KnownFiles } = {},
): Promise<void> {
  const prints = await readPrints(projectId, episodeId);
  // The research of a series is no file of its episodes, and follows none.
  const own = prints.get(fileName) ?? (await readOwnPrint(projectId, fileName, episodeId));
  if (!own) return;
  const names = [...prints.keys()];
  const earlier = [...prints].slice(0, Math.max(0, names.indexOf(fileName)));
  const from = Object.fromEntries(earlier.map(([name, print]) => [name, known?.printOf(name) ?? print]));
  const isFree = !isUnchanged && (await isOfFreeForm(projectId, fileName, episodeId));
  const change = (stored: Origins): Origins => {
    const last = stored[fileName];
    // What the user has written in it is still his.
    const mine = isUnchanged && last ? last : { ...last, own, isFree: isFree || undefined };
    const origins: Origins = { ...stored, [fileName]: { ...mine, from } };
    // Whoever writes the shots anew has been told what the user made of them on the canvas.
    const canvas = fileName === 'storyboard.md' ? origins[CANVAS] : undefined;
    if (canvas) origins[CANVAS] = { ...canvas, own: prints.get(CANVAS) ?? canvas.own };
    return origins;
  };
  await changeOrigins(projectId, episodeId, change, fileName);
}

async function readOwnPrint(
  projectId: string,
  fileName: string,
  episodeId?: string,
): Promise<string | undefined> {
  const { content } = await readPlanArtifact(projectId, fileName, { episodeIdHint: episodeId });
  return content && printOfDocument(content);
}

/**
 * Which plan files were changed after others were made from them, and which those are; nothing while all fit together.
 * Times cannot tell: each finished medium writes the canvas.
 */
export async function describePlanChanges(
  projectId: string,
  episodeId?: string,
): Promise<string | undefined> {
  const origins = await readOrigins(projectId, episodeId).catch((): Origins => ({}));
  if (Object.keys(origins).length === 0) return undefined;
  const prints = await readPrints(projectId, episodeId);
  const isByUser = (name: string) => origins[name] !== undefined && origins[name].own !== prints.get(name);
  const lines = [...prints.keys()].flatMap((name) => {
    const later = [...prints.keys()].filter((other) => isBehind(origins, prints, other, name));
    const who = isByUser(name) ? '用户改过' : '已更新';
    return later.length > 0 ? [`- ${name} ${who}，${later.join('、')} 仍基于它的旧版本`] : [];
  });
  const leftOut = lines.some((line) => line.includes(CANVAS))
    ? []
    : await listLeftOutShots(projectId, episodeId);
  if (leftOut.length > 0) lines.push(`- ${CANVAS} 还缺这些镜头或它们的素材节点：${leftOut.join('、')}`);
  const onCanvas = isByUser(CANVAS) ? await describeUserWords(projectId, episodeId) : undefined;
  if (onCanvas) lines.push(onCanvas);
  if (lines.length === 0) return undefined;
  return [
    '规划文件之间有不一致：',
    ...lines,
    '改动这些文件时以用户改过的内容为准，不要改回去；与用户这次的要求有关时，说明哪些还没跟上，并提出同步更新。',
  ].join('\n');
}

/**
 * The plan files that follow an older version of an earlier one, whoever has changed that, and a canvas that was built in
 * part. In the order of planning.
 */
export async function listPlanFilesBehind(projectId: string, episodeId?: string): Promise<string[]> {
  const origins = await readOrigins(projectId, episodeId);
  if (Object.keys(origins).length === 0) return [];
  const prints = await readPrints(projectId, episodeId);
  const names = [...prints.keys()];
  const hasHalfCanvas = await isHalfBuilt(projectId, episodeId);
  return names.filter(
    (name) =>
      (name === CANVAS && hasHalfCanvas) || names.some((earlier) => isBehind(origins, prints, name, earlier)),
  );
}

/** Whether the canvas was made from this file as it stands, or has gone on from there. */
export async function isCanvasAhead(
  projectId: string,
  fileName: string,
  episodeId?: string,
): Promise<boolean> {
  const origins = await readOrigins(projectId, episodeId);
  const prints = await readPrints(projectId, episodeId);
  return prints.has(CANVAS) && origins[CANVAS]?.from[fileName] === prints.get(fileName);
}

/**
 * Whether a file follows an older version of an earlier one. It need not follow what a still later one follows already:
 * new lines go from the storyboard to the canvas, and the prompts of the pictures stay as they are.
 */
function isBehind(
  origins: Origins,
  prints: ReadonlyMap<string, string>,
  name: string,
  earlier: string,
): boolean {
  const print = prints.get(earlier);
  const known = origins[name]?.from[earlier];
  if (print === undefined || known === undefined || known === print) return false;
  const names = [...prints.keys()];
  return !names.slice(names.indexOf(name) + 1).some((later) => origins[later]?.from[earlier] === print);
}

/** What the user has put in other words on the canvas; the documents that it was made from do not say it. */
export async function describeUserWords(projectId: string, episodeId?: string): Promise<string | undefined> {
  const changes = await listUserWords(projectId, episodeId).catch(() => []);
  if (changes.length === 0) return undefined;
  const lines = describeWordChanges(changes).map((line) => `  - ${line}`);
  return ['- 用户在画布上亲自改过这些内容（canvas.json），规划文件里可能还是旧的：', ...lines].join('\n');
}

/** By name, in the order of planning. */
async function readPrints(projectId: string, episodeId?: string): Promise<Map<string, string>> {
  const files = await collectPlanFileStatus(projectId, episodeId);
  const prints = new Map<string, string>();
  for (const name of files.map(({ file }) => baseNameOf(file))) {
    const { content } = await readPlanArtifact(projectId, name, { episodeIdHint: episodeId });
    if (!content) continue;
    // Of a canvas only what the user has changed counts: everything else in it changes with each medium.
    const changes = name === CANVAS && (await listUserWords(projectId, episodeId).catch(() => []));
    if (name === FIRST_WITH_PICTURES) {
      const spec = await readVisualSpec(projectId).catch(() => undefined);
      if (spec) prints.set(VISUAL_SPEC_FILE_NAME, printOfLook(spec));
    }
    prints.set(name, changes ? printOf(JSON.stringify(changes)) : printOfDocument(content));
  }
  return prints;
}
