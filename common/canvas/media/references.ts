import { textOf } from '../../json';
import { groupBy } from '../../lists';
import { nameOfAddress } from '../../paths';
import type { Cast } from '../../series/castInShot';
import { MAX_REFERENCE_IMAGES } from '../../visualSpec';
import { type GraphNode, indexById } from '../canvasGraph';
import { pictureOf } from '../nodes/inputs';
import { splitPrompt } from '../nodes/promptPictures';
import { nodeDisplayLabel } from '../nodes/readNodes';
import { type LinkedNodes, readCastPictures } from './castPictures';

/** A picture after which another one is made. */
export interface Reference {
  /** Under which the user knows it. */
  name: string;
  /** Missing as long as it is still to be made. */
  url?: string;
  /** The node that makes it, where there is one. */
  nodeId?: string;
}

export interface References {
  /** What somebody has chosen for the node or linked to it. It goes first. */
  chosen: Reference[];
  /** What its prompt names, and of whom and what its shot shows. */
  others: Reference[];
}

const NOBODY: Cast = { characters: [], locations: [] };

/** Answers for each picture of a canvas which others go along when it is made. */
export function readReferences(canvas: LinkedNodes, cast = NOBODY): (node: GraphNode) => References {
  const byId = indexById(canvas.nodes);
  const links = groupBy(canvas.edges, ({ target }) => target);
  const castOf = readCastPictures(canvas, cast);
  const byAddress = (urls: unknown): Reference[] =>
    (Array.isArray(urls) ? urls : []).flatMap((given) => {
      const url = textOf(given)?.trim();
      return url ? { name: nameOfAddress(url), url } : [];
    });
  return ({ id, data = {} }) => {
    const linked = (links.get(id) ?? []).flatMap(({ source }): Reference[] => {
      const node = byId.get(source);
      const url = node && pictureOf(node);
      if (!node || url === undefined) return [];
      const { id: nodeId, data: made = {} } = node;
      return [{ name: nodeDisplayLabel({ id: nodeId, data: made }), url: url.trim() || undefined, nodeId }];
    });
    const seen = castOf(id).flatMap(({ name, pictureUrl: url, node, isComing }): Reference[] =>
      url || node || isComing ? [{ name, url, nodeId: node?.id }] : [],
    );
    const known = new Set<string>();
    const isNew = ({ name, url, nodeId }: Reference) => {
      const key = url ?? nodeId ?? name;
      return !known.has(key) && known.add(key);
    };
    const chosen = [...byAddress(data.sourceImageUrls), ...linked.filter(isNear)].filter(isNew);
    const named = byAddress(splitPrompt(textOf(data.prompt) ?? '').pictures);
    return { chosen, others: [...named, ...seen.filter(isNear)].filter(isNew) };
  };
}

/** Those of other servers cannot go along, and must not hold up an order. */
const isNear = ({ url }: Reference) => !url || !/^https?:/i.test(url);

/** The pictures for which there is no room any more. */
export const leftBehind = ({ chosen, others }: References): string[] =>
  [...chosen, ...others].slice(MAX_REFERENCE_IMAGES).map(({ name }) => name);
