import { isAiNodeType, MEDIUM_NAMES, type MediumName } from '../../../common/canvas';
import type { FilmChange } from '../../../common/compositions';
import { mediaOfPage } from '../../../platform/compositor';
import { fingerprintOf } from '../../../platform/files';
import { readCanvasIn } from '../../projects';
import { readMedia } from './readFilmState';

/** Media by fingerprint: a page may name one file in several ways, and a copy is nothing new. */
type Media = Map<string, MediumName>;

/** What comes into a film, and what goes, when `next` takes the place of the page `old` in its workspace. */
export async function compareMedia(
  workspace: string,
  old: string,
  next: string,
): Promise<Pick<FilmChange, 'added' | 'removed'>> {
  const made = await readMadeMedia(workspace);
  const [before, after] = await Promise.all([old, next].map((page) => readPageMedia(workspace, page, made)));
  const added = namesBeside(before!, after!);
  const removed = namesBeside(after!, before!);
  return { ...(added.length > 0 && { added }), ...(removed.length > 0 && { removed }) };
}

const namesBeside = (known: Media, media: Media) =>
  [...media].flatMap(([print, name]) => (known.has(print) ? [] : name));

/** Which sounds are voices and which are music, only the canvas knows. */
async function readMadeMedia(workspace: string): Promise<Media> {
  const { nodes } = await readCanvasIn(workspace);
  return new Map(
    (await readMedia(nodes)).flatMap(({ node: { type }, print }) =>
      isAiNodeType(type) ? [[print, MEDIUM_NAMES[type]]] : [],
    ),
  );
}

async function readPageMedia(workspace: string, page: string, made: Media): Promise<Media> {
  const media: Media = new Map();
  for (const { source, kind } of mediaOfPage(workspace, page)) {
    const print = await fingerprintOf(source).catch(() => source);
    // A film whose own sound is heard is named twice.
    media.set(print, made.get(print) ?? (media.get(print) === 'film' ? 'film' : kind));
  }
  return media;
}
