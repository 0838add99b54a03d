import {
  type CanvasEnvelope,
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  indexById,
  isAiNodeType,
  nodeHasResult,
  nodesOfShots,
} from '../../common/canvas';
import { isPlainObject, ownValue, textOf } from '../../common/json';
import { groupBy } from '../../common/lists';
import type { StoryboardShot } from '../../common/storyboard';
import { ASPECT_RATIOS, resolveVideoSize } from '../../common/visualSpec';
import { type AssetEntry, readPlanArtifact, readPlannedAssets, readSharedAssets } from '../projects';

type Data = Record<string, unknown>;

/** The text of a file of the plan, where there is one. */
type ReadPlanFile = (name: string) => Promise<string | undefined>;

export const planFilesOf =
  (projectId: string, episodeIdHint?: string): ReadPlanFile =>
  async (name) =>
    (await readPlanArtifact(projectId, name, { episodeIdHint })).content;

/** What a text node is called that holds a document of the plan. */
const IMPORTED: Record<string, string> = {
  'Imported from Research Agent': 'research.md',
  'Imported from Writer Agent': 'script.md',
};

/**
 * The canvas with what its added nodes leave out because the plan says it: prompts with their size or length, the lines
 * that are spoken, and the documents. Agents would copy all that out, sign by sign. What a node says itself stays.
 */
export async function fillFromPlan(
  document: CanvasEnvelope,
  added: readonly unknown[],
  readFile: ReadPlanFile,
  /** The canvas as it was: who writes it anew keeps the sizes that its nodes have by now. */
  before?: CanvasEnvelope,
): Promise<CanvasEnvelope> {
  const isNew = new Set(added);
  const known = indexById(collectCanvasNodes(before?.nodes));
  const prompts = (await readFile('assets-prompts.md')) ?? '';
  const planned = readPlannedAssets(prompts);
  // Of several versions of a film nobody knows which one is meant.
  const hasOneVersion = new Set(planned.map(({ version }) => version)).size < 2;
  const [assets, shared] = hasOneVersion ? [planned, readSharedAssets(prompts)] : [[], []];
  const frame = frameOfPlan([...assets, ...shared]);
  const shots = findShots(document);

  const all = collectCanvasNodes(document.nodes);

  const complete = async (node: Data): Promise<Data> => {
    const written: Data = isPlainObject(node.data) ? node.data : {};
    const { type } = node;
    const shot = shots.get(String(node.id));
    const asset = shot
      ? assets.find(({ shotId, assetType }) => shotId === shot.id && assetType === type)
      : findShared(shared, { id: String(node.id), type: String(type), data: written }, all);
    const isCopied = asset && sizeOf(asset) === frame && !known.has(String(node.id));
    const data = isCopied ? withoutCopiedFrame(written, frame) : written;
    const given = Object.fromEntries(Object.entries(data).filter(([, value]) => !isEmpty(value)));
    const fileName =
      type === 'aiText' && !given.resultText && ownValue<string>(IMPORTED, String(data.prompt));
    const resultText = fileName ? await readFile(fileName) : undefined;
    const filled: Data = {
      ...data,
      ...frameOfNode(known.get(String(node.id)), type),
      ...fieldsOf(String(type), asset && withoutFrame(asset, frame), shot),
      ...given,
      ...(resultText?.trim() && { resultText, status: 'done' }),
    };
    if (isAiNodeType(String(type)) && !nodeHasResult(String(type), filled)) filled.status ??= 'idle';
    return { ...node, data: filled };
  };
  const nodes = document.nodes.map((node) =>
    isNew.has(node) && isPlainObject(node) ? complete(node) : node,
  );
  return { ...document, nodes: await Promise.all(nodes) };
}

const isEmpty = (value: unknown) => value === undefined || value === null || value === '';

const sizeOf = ({ size, width, height }: AssetEntry) => size ?? `${width}x${height}`;

/** That of the project when the prompts were written, which most of them name. */
function frameOfPlan(entries: readonly AssetEntry[]): string | undefined {
  const frames = ASPECT_RATIOS.map((ratio) => resolveVideoSize('720p', ratio).size);
  const uses = groupBy(entries.map(sizeOf), (size) => size);
  const countOf = (frame: string) => uses.get(frame)?.length ?? 0;
  return frames.filter((frame) => countOf(frame) > 0).sort((one, other) => countOf(other) - countOf(one))[0];
}

/** Nodes get the frame that the project has today by themselves. A shape of its own is kept. */
const withoutFrame = (entry: AssetEntry, frame: string | undefined): AssetEntry =>
  sizeOf(entry) === frame ? { ...entry, size: undefined, width: undefined, height: undefined } : entry;

/** Who copies sizes out of the prompts has the frame of that day: the user may have chosen another since. */
function withoutCopiedFrame(data: Data, frame: string | undefined): Data {
  const { size, width, height, ...others } = data;
  return (size ?? `${width}x${height}`) === frame ? others : data;
}

/** With another one its finished medium would be out of date, and paid for again. */
function frameOfNode(node: GraphNode | undefined, type: unknown): Data {
  const { size, width, height } = (node?.type === type && node?.data) || {};
  const frame = type === 'aiImage' ? { size } : type === 'aiVideo' ? { width, height } : {};
  return Object.fromEntries(Object.entries(frame).filter(([, value]) => !isEmpty(value)));
}

function fieldsOf(type: string, asset: AssetEntry | undefined, shot: StoryboardShot | undefined): Data {
  const { prompt, size, width, height, duration } = asset ?? {};
  const fields: Record<string, Data> = {
    aiImage: { prompt, size },
    aiVideo: { prompt, width, height, duration: duration ?? (shot?.duration || undefined) },
    aiSfx: { prompt, duration },
    aiAudio: { prompt: shot?.dialogue },
    aiVoiceClone: { prompt: shot?.dialogue },
  };
  return Object.fromEntries(Object.entries(fields[type] ?? {}).filter(([, value]) => !isEmpty(value)));
}

/** A shared picture is known by its label. Two people may have the same one: the second node is the second of them. */
function findShared(
  shared: AssetEntry[],
  { id, type, data }: GraphNode,
  all: GraphNode[],
): AssetEntry | undefined {
  const label = textOf(data?.label);
  if (type !== 'aiImage' || !label) return undefined;
  const named = shared.filter((entry) => entry.label === label);
  if (named.length === 0) return undefined;
  const alike = all.filter((node) => node.type === type && node.data?.label === label);
  return named[alike.findIndex((node) => node.id === id)];
}

/** The shot of each node that belongs to one. */
function findShots({ nodes, edges }: CanvasEnvelope): Map<string, StoryboardShot> {
  const shots = new Map<string, StoryboardShot>();
  const nodesOfShot = nodesOfShots(collectCanvasEdges(edges));
  for (const storyboard of collectCanvasNodes(nodes)) {
    for (const shot of collectStoryboardShots(storyboard)) {
      for (const id of nodesOfShot(storyboard.id, shot.id)) if (!shots.has(id)) shots.set(id, shot);
    }
  }
  return shots;
}
