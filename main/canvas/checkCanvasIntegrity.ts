import {
  type CanvasEnvelope,
  collectCanvasEdges,
  hasShots,
  listRemovedShots,
  nodesOfShots,
  readMediaState,
  readRemovedMedia,
  shotNeedsFirstFrame,
  shotOfLink,
} from '../../common/canvas';
import { isPlainObject, textOf } from '../../common/json';
import { groupBy } from '../../common/lists';
import { isCutaway, normalizeStoryboardShot, type StoryboardShot } from '../../common/storyboard';
import {
  hasShotList,
  ONLY_VERSION,
  type PlannedAsset,
  type PlannedShots,
  readPlannedAssets,
  readPlannedShots,
} from '../projects';

export interface IntegrityWarning {
  code:
    | 'integrity_skipped'
    | 'integrity_check_failed'
    | 'parse_storyboard_failed'
    | 'parse_assets_prompts_failed'
    | 'shot_id_mismatch'
    | 'shot_count_mismatch'
    | 'empty_prompt_in_assets'
    | 'missing_prompt_node'
    | 'missing_first_frame_edge'
    | 'empty_nodes'
    | 'missing_reference'
    | 'reference_left_behind';
  message: string;
  suggestion?: string;
  context?: { version: string; shotId?: string; assetType?: string };
}

/** The texts are absent when the files could not be read. */
export interface PlanFiles {
  canvas: CanvasEnvelope;
  storyboard?: string;
  assetsPrompts?: string;
  /** Whether somebody speaks to the camera, who is filmed without a prompt. */
  hasSpeaker?: boolean;
}

/** Whether the canvas holds what storyboard and asset prompts plan. Nothing here blocks anybody. */
export function checkCanvasIntegrity({
  canvas: document,
  storyboard,
  assetsPrompts,
  hasSpeaker,
}: PlanFiles): IntegrityWarning[] {
  const removed = listRemovedShots(document);
  const planned = readPlannedShots(storyboard ?? '').map(({ version, shots }) => ({
    version,
    shots: new Map([...shots].filter(([id]) => !removed.has(id))),
  }));
  const isRemoved = readRemovedMedia(document);
  const assets = readPlannedAssets(assetsPrompts ?? '').filter(
    ({ shotId, assetType }) => !removed.has(shotId) && !isRemoved(shotId, assetType),
  );
  const canvas = readCanvasShots(document);
  const isPlanned = hasShots(document) || storyboard !== undefined || assetsPrompts !== undefined;
  return [
    // Of a long list agents read the beginning.
    ...checkEmpty(document),
    // Media that were made one by one, such as a picture book, have no plan.
    ...(isPlanned ? checkTexts(storyboard, assetsPrompts) : []),
    ...planned.flatMap((version) => checkShots(version, canvas)),
    ...assets.flatMap((asset) => checkPrompt(asset, canvas, hasSpeaker ? planned : [])),
    ...checkFirstFrames(canvas, assets, hasSpeaker).filter(
      ({ context }) => !isRemoved(context?.shotId ?? '', 'aiImage'),
    ),
  ];
}

/** Nobody would ever make these, and the film would lack them. One warning names them all: a list of warnings is cut. */
function checkEmpty(document: CanvasEnvelope): IntegrityWarning[] {
  const empty = [...readMediaState(document).values()].filter(({ state }) => state === 'empty');
  if (empty.length === 0) return [];
  const names = empty.map(({ id, name }) => (name === id ? id : `“${name}”（${id}）`));
  return [
    {
      code: 'empty_nodes',
      message: `没写内容或缺少输入、不会生成的节点：${names.join('、')}`,
      suggestion: 'patch_canvas_json 补上，不要的删掉，或重派 assetGraphBuilder',
    },
  ];
}

function checkTexts(storyboard?: string, assetsPrompts?: string): IntegrityWarning[] {
  const warnings: IntegrityWarning[] = [];
  const code = 'parse_storyboard_failed';
  if (storyboard === undefined) {
    const message = 'storyboard.md 未找到或无法读取';
    warnings.push({ code, message, suggestion: '确认 storyboard.md 已落盘' });
  } else if (!hasShotList(storyboard)) {
    const message = 'storyboard.md 无法解析 Shot List';
    warnings.push({ code, message, suggestion: '确认 storyboard 含 Shot List 表格或镜头标题' });
  }
  if (assetsPrompts === undefined) {
    warnings.push({
      code: 'parse_assets_prompts_failed',
      message: 'assets-prompts.md 未找到或无法读取',
      suggestion: '规则 4（prompt 节点覆盖）已跳过',
    });
  }
  return warnings;
}

interface CanvasShots {
  versions: { version: string; shots: StoryboardShot[] }[];
  /** Nodes that a shot leads to. */
  assets: { place: string; prompt: unknown }[];
  /** The prompts of films that no shot leads to, since the link from their pictures is missing or was cut. */
  looseFilms: Set<string>;
  /** The shots that lead to a picture, or to a film of the user's own. */
  firstFrames: Set<string>;
}

const placeOf = (version: string, shotId: string, assetType = '') =>
  JSON.stringify([version, shotId, assetType]);

function readCanvasShots(document: CanvasEnvelope): CanvasShots {
  const nodes = new Map(document.nodes.filter(isPlainObject).map((node) => [node.id, node]));
  const dataOf = (node: Record<string, unknown>) => (isPlainObject(node.data) ? node.data : {});
  const versions = [...nodes.values()]
    .filter(({ type }) => type === 'storyboard')
    .map((node) => {
      const { shots } = dataOf(node);
      const list = Array.isArray(shots) ? shots : [];
      const nodeId = String(node.id);
      return {
        version: versionOf(node, nodes),
        shots: list.map((shot, index) => normalizeStoryboardShot(shot, { nodeId, index })),
      };
    });

  const edges = collectCanvasEdges(document.edges);
  const nodesOfShot = nodesOfShots(edges);
  const assets: CanvasShots['assets'] = [];
  const firstFrames = new Set<string>();
  const linked = new Set<unknown>();
  const rows = groupBy(edges, ({ source, sourceHandle }) => JSON.stringify([source, sourceHandle]));
  for (const links of rows.values()) {
    const [{ source }, shotId] = [links[0]!, shotOfLink(links[0]!)];
    const board = nodes.get(source);
    if (board?.type !== 'storyboard' || shotId === undefined) continue;
    const version = versionOf(board, nodes);
    const first = new Set(links.map(({ target }) => target));
    for (const id of nodesOfShot(source, shotId)) {
      linked.add(id);
      const node = nodes.get(id);
      // The film that is made from a picture belongs to the shot, too, however often that was drawn again.
      if (!node || !(first.has(id) || node.type === 'aiVideo')) continue;
      assets.push({ place: placeOf(version, shotId, String(node.type)), prompt: dataOf(node).prompt });
      const isFrame = first.has(id) && (node.type === 'aiImage' || node.type === 'video');
      if (isFrame) firstFrames.add(placeOf(version, shotId));
    }
  }
  const looseFilms = new Set(
    [...nodes.values()].flatMap((node) =>
      node.type === 'aiVideo' && !linked.has(node.id) ? (textOf(dataOf(node).prompt)?.trim() ?? []) : [],
    ),
  );
  return { versions, assets, looseFilms, firstFrames };
}

/** Named by the label of the storyboard, or of a group around the node. */
function versionOf(node: Record<string, unknown>, nodes: Map<unknown, Record<string, unknown>>): string {
  const seen = new Set<unknown>();
  for (let at: Record<string, unknown> | undefined = node; at && !seen.has(at); at = nodes.get(at.parentId)) {
    seen.add(at);
    const label = isPlainObject(at.data) ? textOf(at.data.label) : undefined;
    const version = /VERSION_\d{3}/.exec(label ?? '')?.[0];
    if (version && (at.type === 'nodeGroup' || at.type === 'storyboard')) return version;
  }
  return ONLY_VERSION;
}

function checkShots({ version, shots }: PlannedShots, canvas: CanvasShots): IntegrityWarning[] {
  const onCanvas = canvas.versions.find((candidate) => candidate.version === version)?.shots ?? [];
  const ids = new Set(onCanvas.map(({ id }) => id));
  const mismatch = (shotId: string, message: string): IntegrityWarning => ({
    code: 'shot_id_mismatch',
    message,
    context: { version, shotId },
  });
  const missing = [...shots.keys()].filter((id) => !ids.has(id));
  const surplus = [...ids].filter((id) => !shots.has(id));
  const count: IntegrityWarning = {
    code: 'shot_count_mismatch',
    message: `${version} storyboard ${shots.size} 镜，canvas ${ids.size} 镜`,
    context: { version },
  };
  return [
    ...missing.map((id) => mismatch(id, `${version} canvas 缺少 shot ${id}`)),
    ...surplus.map((id) => mismatch(id, `${version} canvas 多出 shot ${id}（storyboard 无此镜）`)),
    ...(shots.size === ids.size ? [] : [count]),
  ];
}

/** In a talking-head film the shots of the speaker need neither picture nor film of their own. */
function checkPrompt(
  { version, shotId, assetType, prompt }: PlannedAsset,
  { assets, looseFilms }: CanvasShots,
  talkingHeadShots: PlannedShots[],
): IntegrityWarning[] {
  const context = { version, shotId, assetType };
  const where = `${version} / ${shotId} / ${assetType}`;
  const warnings: IntegrityWarning[] = [];
  if (!prompt) {
    const message = `${where} 在 assets-prompts 中 prompt 为空`;
    warnings.push({ code: 'empty_prompt_in_assets', message, context });
  } else if (assetType !== 'aiSfx') {
    const shotType = talkingHeadShots.find((planned) => planned.version === version)?.shots.get(shotId);
    if (shotType !== undefined && !isCutaway(shotType)) return [];
  }
  const place = placeOf(version, shotId, assetType);
  if (!assets.some((asset) => asset.place === place && String(asset.prompt ?? '').trim())) {
    // Who took it for missing would add a second one, to be paid for.
    const isLoose = assetType === 'aiVideo' && looseFilms.has(prompt);
    warnings.push({
      code: 'missing_prompt_node',
      message: `${where} 在 canvas ${isLoose ? '的节点没有连到镜头' : '无节点或 prompt 为空'}`,
      suggestion: isLoose
        ? 'patch_canvas_json 只补连线，不加节点；用户断开的不补'
        : 'patch_canvas_json 补节点与 prompt，或重派 assetGraphBuilder',
      context,
    });
  }
  return warnings;
}

function checkFirstFrames(
  { versions, firstFrames }: CanvasShots,
  planned: PlannedAsset[],
  hasSpeaker = false,
): IntegrityWarning[] {
  const asked = new Set(
    planned
      .filter(({ role }) => role === 'firstFrame')
      .map(({ version, shotId }) => placeOf(version, shotId)),
  );
  return versions.flatMap(({ version, shots }) =>
    shots
      .filter(({ shotType }) => !hasSpeaker || isCutaway(shotType))
      .filter((shot) => shotNeedsFirstFrame(shot) || asked.has(placeOf(version, shot.id)))
      .filter(({ id }) => !firstFrames.has(placeOf(version, id)))
      .map(({ id }) => ({
        code: 'missing_first_frame_edge',
        message: `${version} / ${id} 需首帧但缺少 storyboard → aiImage 连线`,
        context: { version, shotId: id },
      })),
  );
}
