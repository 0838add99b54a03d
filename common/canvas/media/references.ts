import { textOf } from '../../json';
import { nameOfAddress } from '../../paths';
import type { Cast } from '../../series/castInShot';
import { MAX_REFERENCE_IMAGES } from '../../visualSpec';
import type { GraphNode } from '../canvasGraph';
import { pictureOf } from '../nodes/inputs';
import { splitPrompt } from '../nodes/promptPictures';
import { nodeDisplayLabel } from '../nodes/readNodes';
import { type CastPicture, type LinkedNodes, readCastPictures } from './castPictures';
import { type MediaGraph, readGraph } from './MediaGraph';

/** A picture after which another one is made. */
export interface Reference {
  /** Why it goes along: somebody has chosen or linked it, the prompt names it, or its shot shows whom it shows. */
  by: 'choice' | 'link' | 'prompt' | 'cast';
  /** Under which the user knows it. */
  name: string;
  /** Missing as long as it is still to be made. */
  url?: string;
  /** The node that makes it, where there is one. */
  nodeId?: string;
}

/** All that go along when a picture is made, each once, in the order in which they count. */
export function findReferences(
  { id, data = {} }: GraphNode,
  graph: Pick<MediaGraph, 'linkedTo'>,
  seen: readonly CastPicture[] = [],
): Reference[] {
  const known = new Set<string>();
  const isNew = ({ name, url, nodeId }: Reference) => {
    const key = url ?? nodeId ?? name;
    return !known.has(key) && known.add(key);
  };
  const byAddress = (by: Reference['by'], urls: unknown): Reference[] =>
    (Array.isArray(urls) ? urls : []).flatMap((given) => {
      const url = textOf(given)?.trim();
      return url ? { by, name: nameOfAddress(url), url } : [];
    });
  const linked = graph.linkedTo(id).flatMap((node): Reference[] => {
    const url = pictureOf(node);
    if (url === undefined) return [];
    const name = nodeDisplayLabel({ id: node.id, data: node.data ?? {} });
    return [{ by: 'link', name, url: url.trim() || undefined, nodeId: node.id }];
  });
  const wanted = [
    ...byAddress('choice', data.sourceImageUrls),
    ...linked.filter(isNear),
    ...byAddress('prompt', splitPrompt(textOf(data.prompt) ?? '').pictures),
  ];
  // Beside the room by night, that by day would bring its light along.
  const isThere = ({ pictures }: CastPicture) =>
    wanted.some(({ url = '', nodeId = '' }) => pictures?.has(url) || pictures?.has(nodeId));
  const shown = seen.flatMap((member): Reference[] => {
    const { name, pictureUrl: url, node, isComing } = member;
    const isMissing = !(url || node || isComing) || isThere(member);
    return isMissing ? [] : [{ by: 'cast', name, url, nodeId: node?.id }];
  });
  return [...wanted, ...shown.filter(isNear)].filter(isNew);
}

/** Answers for each picture of a canvas which others go along when it is made. */
export function readReferences(canvas: LinkedNodes, cast?: Cast): (node: GraphNode) => Reference[] {
  const graph = readGraph(canvas);
  const castOf = cast && readCastPictures(canvas, cast);
  return (node) => findReferences(node, graph, castOf?.(node.id));
}

/** Those of other servers cannot go along, and must not hold up an order. */
const isNear = ({ url }: Reference) => !url || !/^https?:/i.test(url);

/** The pictures for which there is no room any more. */
export const leftBehind = (references: readonly Reference[]): string[] =>
  references.slice(MAX_REFERENCE_IMAGES).map(({ name }) => name);
