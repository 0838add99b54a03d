import { textOf } from '../../json';
import type { Cast } from '../../series/castInShot';
import { indexById } from '../canvasGraph';
import type { Canvas } from '../canvasText';
import { isOfShot, readCastPictures } from '../media/castPictures';
import { linkSources, pictureOf } from './inputs';
import { orderOfMaking } from './orderOfMaking';
import { splitPrompt } from './promptPictures';
import { nodeDisplayLabel } from './readNodes';

/**
 * The words of a picture, for a model that does not get to see it. Behind those of the pictures that lead to it, each
 * once under its name: they say who "Ruth" is.
 */
export function tellPicture(canvas: Canvas, pictureId: string, cast: Cast): string {
  const byId = indexById(canvas.nodes);
  const links = linkSources(canvas.nodes, canvas.edges);
  const castOf = readCastPictures(canvas, cast);
  const seenIn = (id: string) => (isOfShot(canvas, id) ? castOf(id) : []);
  const { ids } = orderOfMaking([pictureId], (id) => [
    ...(links.get(id) ?? []).flatMap(({ node }) => (pictureOf(node) === undefined ? [] : node.id)),
    ...seenIn(id).flatMap(({ node }) => node?.id ?? []),
  ]);
  const traits = new Map(
    [...cast.characters, ...cast.locations].map(({ id, fixedTraits }) => [
      id,
      [fixedTraits].flat().join(', '),
    ]),
  );
  const told = new Map<string, string>();
  for (const { id, name, node } of ids.flatMap(seenIn)) {
    if (!node) told.set(id, under(name, traits.get(id)));
  }
  for (const id of ids) {
    const node = byId.get(id)!;
    const { words } = splitPrompt(textOf(node.data.prompt) ?? '');
    told.set(id, id === pictureId ? words.trim() : under(nodeDisplayLabel(node), words));
  }
  return [...told.values()].filter(Boolean).join('\n');
}

function under(name: string, words = ''): string {
  return words.trim() && `${name}: ${words.trim()}`;
}
