import {
  type CanvasEnvelope,
  collectCanvasEdges,
  collectCanvasNodes,
  collectStoryboardShots,
  type GraphNode,
  isAiNodeType,
  nodeHasResult,
  targetsOfShots,
} from '../../common/canvas';
import { isPlainObject, ownValue, textOf } from '../../common/json';
import type { StoryboardShot } from '../../common/storyboard';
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
): Promise<CanvasEnvelope> {
  const isNew = new Set(added);
  const prompts = (await readFile('assets-prompts.md')) ?? '';
  const planned = readPlannedAssets(prompts);
  // Of several versions of a film nobody knows which one is meant.
  const hasOneVersion = new Set(planned.map(({ version }) => version)).size < 2;
  const [assets, shared] = hasOneVersion ? [planned, readSharedAssets(prompts)] : [[], []];
  const shots = findShots(document);

  const all = collectCanvasNodes(document.nodes);

  const complete = async (node: Data): Promise<Data> => {
    const data: Data = isPlainObject(node.data) ? node.data : {};
    const { type } = node;
    const given = Object.fromEntries(Object.entries(data).filter(([, value]) => !isEmpty(value)));
    const shot = shots.get(String(node.id));
    const asset = shot
      ? assets.find(({ shotId, assetType }) => shotId === shot.id && assetType === type)
      : findShared(shared, { id: String(node.id), type: String(type), data }, all);
    const fileName =
      type === 'aiText' && !given.resultText && ownValue<string>(IMPORTED, String(data.prompt));
    const resultText = fileName ? await readFile(fileName) : undefined;
    const filled: Data = {
      ...data,
      ...fieldsOf(String(type), asset, shot),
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
  const alike = all.filter((node) => node.type === type && node.data?.label === label);
  return shared.filter((entry) => entry.label === label)[alike.findIndex((node) => node.id === id)];
}

/** The shot of each node that one leads to, directly or by way of its first frame. */
function findShots({ nodes, edges }: CanvasEnvelope): Map<string, StoryboardShot> {
  const shots = new Map<string, StoryboardShot>();
  const links = collectCanvasEdges(edges);
  const targetsOfShot = targetsOfShots(links);
  for (const storyboard of collectCanvasNodes(nodes)) {
    for (const shot of collectStoryboardShots(storyboard)) {
      for (const target of targetsOfShot(storyboard.id, shot.id)) shots.set(target, shot);
    }
  }
  for (const { source, target } of links) {
    const shot = shots.get(source);
    if (shot && !shots.has(target)) shots.set(target, shot);
  }
  return shots;
}
