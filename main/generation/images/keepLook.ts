import { type Canvas, followLinks, shotOfLink, splitPrompt, targetsOf } from '../../../common/canvas';
import { isPlainObject, textOf } from '../../../common/json';
import type { PlaceFields } from '../../../common/project';
import { findPlace, folderOf, locateOwnMedium, readCanvasIn } from '../../projects';

const KEEP_LOOK =
  '\nThe first reference image shows the same person, thing or place before a change: keep who or what it is; where image and text differ, follow the text.';

export function keepLook(prompt: string): string {
  return prompt + KEEP_LOOK;
}

/**
 * The present picture of what several shots show, when its words have changed: from words alone the heroine would get another
 * face with her new apron.
 */
export async function findOldLook(
  { projectId, episodeId, nodeId }: PlaceFields & { nodeId?: string },
  prompt: string,
): Promise<string | undefined> {
  if (!nodeId) return undefined;
  const canvas = await findPlace(projectId, episodeId).then((place) => readCanvasIn(folderOf(place)));
  const picture = oldLookOf(canvas, nodeId, prompt);
  return (
    picture &&
    locateOwnMedium(picture, projectId).then(
      () => picture,
      () => undefined,
    )
  );
}

function oldLookOf({ nodes, edges }: Canvas, nodeId: string, prompt: string): string | undefined {
  const data = nodes.find(({ id }) => id === nodeId)?.data ?? {};
  const words = isPlainObject(data.madeFrom) ? textOf(data.madeFrom.words) : undefined;
  if (!words || splitPrompt(words).words.trim() === prompt.trim()) return undefined;
  const pictures = new Set(nodes.filter(({ type }) => type === 'aiImage').map(({ id }) => id));
  const isShared = edges.some(({ source, target }) => source === nodeId && pictures.has(target));
  // The first frame of a shot may lead to that of the next, or be drawn again, and shows what happens there.
  const first = edges.flatMap((edge) => (shotOfLink(edge) === undefined ? [] : edge.target));
  return isShared && !followLinks(first, targetsOf(edges)).has(nodeId)
    ? textOf(data.resultImageUrl)
    : undefined;
}
