import { isMadeName } from '../../../common/assets';
import { isAiNodeType, isOwnMedium, MEDIUM_NAMES, type MediumName } from '../../../common/canvas';
import type { FilmChange } from '../../../common/compositions';
import { presentFields } from '../../../common/json';
import { baseNameOf, nameOfAddress } from '../../../common/paths';
import { mediaOfPage } from '../../../platform/compositor';
import { fingerprintOf } from '../../../platform/files';
import { readCanvasIn } from '../../projects';
import { readMedia } from './readFilmState';

interface PageMedium {
  name: MediumName;
  /** Missing for what the program has made: it is called after its node. */
  file?: string;
}

/** Media by fingerprint: a page may name one file in several ways, and a copy is nothing new. */
type Media = Map<string, PageMedium>;

/** What comes into a film, and what goes, when `next` takes the place of the page `old` in its workspace. */
export async function compareMedia(
  workspace: string,
  old: string,
  next: string,
): Promise<Pick<FilmChange, 'added' | 'removed' | 'addedFiles' | 'removedFiles'>> {
  const ofNodes = await readNodeMedia(workspace);
  const [before, after] = await Promise.all(
    [old, next].map((page) => readPageMedia(workspace, page, ofNodes)),
  );
  const [added, removed] = [mediaBeside(before!, after!), mediaBeside(after!, before!)];
  return presentFields({
    added: listed(added.map(({ name }) => name)),
    removed: listed(removed.map(({ name }) => name)),
    addedFiles: listed(added.flatMap(({ file }) => file ?? [])),
    removedFiles: listed(removed.flatMap(({ file }) => file ?? [])),
  });
}

const mediaBeside = (known: Media, media: Media) =>
  [...media].flatMap(([print, medium]) => (known.has(print) ? [] : medium));

const listed = <Item>(items: Item[]) => (items.length > 0 ? items : undefined);

interface NodeMedium {
  name: MediumName;
  isBrought: boolean;
}

/** Which sounds are voices and which are music, only the canvas knows. */
async function readNodeMedia(workspace: string): Promise<ReadonlyMap<string, NodeMedium>> {
  const { nodes } = await readCanvasIn(workspace);
  return new Map(
    (await readMedia(nodes)).flatMap(({ node, print }) =>
      isAiNodeType(node.type)
        ? [[print, { name: MEDIUM_NAMES[node.type], isBrought: isOwnMedium(node) }]]
        : [],
    ),
  );
}

async function readPageMedia(
  workspace: string,
  page: string,
  ofNodes: ReadonlyMap<string, NodeMedium>,
): Promise<Media> {
  const media: Media = new Map();
  for (const { source, kind } of mediaOfPage(workspace, page)) {
    const print = await fingerprintOf(source).catch(() => source);
    const ofNode = ofNodes.get(print);
    const file = /^https?:/i.test(source) ? nameOfAddress(source) : baseNameOf(source);
    const isMade = isMadeName(file) || (ofNode && !ofNode.isBrought);
    // A film whose own sound is heard is named twice.
    const name = ofNode?.name ?? (media.get(print)?.name === 'film' ? 'film' : nameOf(kind, file));
    media.set(print, { name, ...(!isMade && { file }) });
  }
  return media;
}

/** A sound that no node holds may be a voice or a song, unless the library of sounds has named it. */
function nameOf(kind: ReturnType<typeof mediaOfPage>[number]['kind'], file: string): MediumName {
  return kind === 'sound' && !file.startsWith('sfx-') ? 'audio' : kind;
}
