import {
  type CanvasEnvelope,
  collectCanvasEdges,
  collectCanvasNodes,
  findUnused,
  followLinks,
  type GraphNode,
  leftBehind,
  nodeDisplayLabel,
  pictureOf,
  readMediaState,
  readReferences,
  targetsOf,
} from '../../common/canvas';
import { textOf } from '../../common/json';
import { groupBy } from '../../common/lists';
import { type Cast, castInLabels, findNamed } from '../../common/series';
import { MAX_REFERENCE_IMAGES } from '../../common/visualSpec';
import type { IntegrityWarning } from './checkCanvasIntegrity';

/** What the label of a shared picture says besides a name: "GLOBAL Character Reference" has none. */
const NO_NAME =
  /\b(?:global|characters?|scenes?|locations?|products?|props?|references?|refs?|images?|pictures?|portraits?|main|hero(?:ine)?)\b|角色|主角|主要|人物|场景|地点|产品|道具|参考图?/gi;

const isShared = ({ data }: GraphNode) => /^GLOBAL\b/i.test(textOf(data?.label) ?? '');

/**
 * The pictures that would be made without somebody of whom the canvas has a picture: nothing leads from that to them, or
 * there is no room for it. The cast of a series goes along by itself.
 */
export function checkReferences(canvas: CanvasEnvelope, cast?: Cast): IntegrityWarning[] {
  const nodes = collectCanvasNodes(canvas.nodes);
  const edges = collectCanvasEdges(canvas.edges);
  const unused = findUnused(canvas);
  const pictures = nodes.filter((node) => pictureOf(node) !== undefined && !unused.has(node.id));
  const referencesOf = readReferences({ nodes, edges }, cast);
  const made = pictures
    .filter(({ type }) => type === 'aiImage')
    .map((node) => ({ node, references: referencesOf(node) }));

  const byAddress = new Map(pictures.map((node) => [pictureOf(node)?.trim(), node.id]));
  const uses = made.flatMap(({ node: { id: target }, references }) =>
    references.flatMap(({ url, nodeId }) => {
      const source = nodeId ?? (url && byAddress.get(url));
      return source ? { source, target } : [];
    }),
  );
  const targets = targetsOf(uses);
  const people = findPortraits(pictures, cast).map(([name, portraits]) => {
    const ids = portraits.map(({ id }) => id);
    return { id: name, name, portrait: portraits[0]!.data?.label, reached: followLinks(ids, targets) };
  });

  const media = readMediaState(canvas);
  return made.flatMap(({ node, references }): IntegrityWarning[] => {
    const { id, data = {} } = node;
    const { state = 'done' } = media.get(id) ?? {};
    if (isShared(node) || state === 'done' || state === 'generating') return [];
    const label = nodeDisplayLabel({ id, data });
    const missing = findNamed(textOf(data.prompt) ?? '', people).filter(({ reached }) => !reached.has(id));
    const left = leftBehind(references);
    return [
      ...missing.map(({ name, portrait }) => ({
        code: 'missing_reference' as const,
        message: `“${label}”（${id}）里有“${name}”，但“${portrait}”没有连到它，会画成另一个样子`,
        suggestion: '从参考图的 "source" 连到这张图',
      })),
      ...(left.length > 0
        ? [
            {
              code: 'reference_left_behind' as const,
              message: `“${label}”（${id}）最多带 ${MAX_REFERENCE_IMAGES} 张参考图，带不上的有：${left.join('、')}`,
              suggestion: '去掉用不着的连线',
            },
          ]
        : []),
    ];
  });
}

/** For the agent that has changed a canvas: what this check finds now and did not find before. */
export function findNewWarnings(before: CanvasEnvelope, after: CanvasEnvelope, cast?: Cast): string[] {
  const known = new Set(checkReferences(before, cast).map(({ message }) => message));
  return checkReferences(after, cast).flatMap(({ message }) => (known.has(message) ? [] : message));
}

/** The pictures of somebody or something that shots share, by name. Those of a series' cast need no link. */
function findPortraits(pictures: readonly GraphNode[], cast?: Cast): [string, GraphNode[]][] {
  const castIn = cast && castInLabels(cast);
  const shared = pictures.flatMap((node) => {
    const label = textOf(node.data?.label) ?? '';
    const [name = ''] = label.replace(NO_NAME, '').match(/[\p{L}\p{N}][^(（]*/u) ?? [];
    return isShared(node) && name && !castIn?.(label).length ? [{ name: name.trim(), node }] : [];
  });
  const byName = groupBy(shared, ({ name }) => name);
  return [...byName].map(([name, portraits]) => [name, portraits.map(({ node }) => node)]);
}
