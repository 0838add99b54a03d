import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import {
  type Canvas,
  type CanvasNode,
  collectStoryboardShots,
  findAwaitedMedia,
  findBareShots,
  findFilmNodes,
  findUnused,
  findWordFilms,
  followFrame,
  hasShots,
  isAiNodeType,
  isMadeByRun,
  type MediaReading,
  type Medium,
  madeMediumOf,
  nodeDisplayLabel,
  readFilmPress,
  readMediaState,
  sightOf,
  targetsOfShots,
} from '../../../common/canvas';
import {
  type FilmState,
  type FilmStep,
  isFinalExport,
  isUntouchedComposition,
} from '../../../common/compositions';
import { isSame, ownValue, textOf } from '../../../common/json';
import { mapInPieces } from '../../../common/lists';
import { baseNameOf } from '../../../common/paths';
import type { Place } from '../../../common/project';
import { isGraphic } from '../../../common/storyboard';
import { type AspectRatio, nearestAspectRatio } from '../../../common/visualSpec';
import { fingerprintOf } from '../../../platform/files';
import { readAgentWords, readMediaFacts, withoutLostJobs } from '../../canvas';
import { lengthOf } from '../../media';
import {
  fileOf,
  folderOf,
  readCanvasIn,
  readProjectById,
  readProjectTypeAndAspectRatio,
  readStoredAspectRatio,
  resolveAssetUrlToPath,
} from '../../projects';
import { reframeTemplate } from '../workspace/compositionTemplate';
import { COMPOSITION_FILE } from '../workspace/WorkspaceSnapshot';
import { type FilmSources, hashOf, readFilmSources, timeOf } from './filmSources';
import { keepMadeFrom, type MadeFrom, readMadeFrom } from './MadeFromFile';
import { cutOf } from './readCut';

/**
 * Whether what stands at a place is older than what it was made from: the film than its page, the page than its canvas,
 * the media than their words and pictures. Cards, bar, preview and agents' tools all ask here.
 */
export async function readFilmState(place: Place): Promise<FilmState> {
  const canvas = withoutLostJobs(place, await readCanvasIn(folderOf(place)));
  const facts = await readMediaFacts(place, canvas);
  const planned = await readAgentWords(fileOf(place, 'canvas.json').absolutePath).catch(() => undefined);
  const workspace = folderOf(place);
  const sources = await readFilmSources(workspace).catch(() => undefined);
  const project = await readProjectById(place.projectId);
  const aspectRatio = project ? await readStoredAspectRatio(project) : undefined;
  const step = await findStep(workspace, { ...canvas, aspectRatio }, sources);
  return {
    step,
    ...(step !== 'none' && { cutAt: await timeOf(join(workspace, COMPOSITION_FILE)) }),
    ...(step !== 'none' && sources?.missing.length && { lostFiles: sources.missing.map(baseNameOf) }),
    hasShots: hasShots(canvas),
    ...(showsOwnThings(canvas) && { needsNoMedia: true }),
    media: countMedia(readMediaState(canvas, facts), canvas),
    heldUp: facts.heldUp ?? {},
    retouched: facts.retouched,
    bareShots: findBareShots(canvas, planned),
  };
}

/** Whether each shot is drawn by the film's page, or has a film of the user's own. */
function showsOwnThings({ nodes, edges }: Canvas): boolean {
  const films = new Set(
    nodes.flatMap(({ id, type, data }) => (type === 'video' && data.videoUrl ? [id] : [])),
  );
  const targetsOfShot = targetsOfShots(edges);
  const shots = nodes.flatMap((board) =>
    collectStoryboardShots(board).map(
      ({ id, shotType }) =>
        isGraphic(shotType) || targetsOfShot(board.id, id).some((target) => films.has(target)),
    ),
  );
  return shots.length > 0 && shots.every(Boolean);
}

/** Whether the newest film of a workspace shows its page as it stands. */
export async function isFilmCurrent(workspace: string): Promise<boolean> {
  const sources = await readFilmSources(workspace).catch(() => undefined);
  return sources !== undefined && showsPage(workspace, sources, await readMadeFrom(workspace));
}

/**
 * Remembers that the cut holds what it should of the canvas: from the moment of this call, when an editor begins, once
 * the answered function is called. That answers by name what an editor who changed nothing has left undone, and then
 * remembers nothing: what one leaves out while he cuts, he has seen.
 */
export async function beginCut(place: Place): Promise<() => Promise<string[]>> {
  const at = Date.now();
  const workspace = folderOf(place);
  const { aspectRatio } = await readProjectTypeAndAspectRatio(place.projectId);
  await reframeTemplate(workspace, aspectRatio).catch(console.warn);
  const canvas = await readCanvasIn(workspace);
  const before = await readFilmSources(workspace).catch(() => undefined);
  const { cut } = await readMadeFrom(workspace);
  const { media, ...words } = await readCutSources(canvas);
  return async () => {
    const now = await readFilmSources(workspace).catch(() => undefined);
    if (cut && now && now.page === before?.page) {
      const isOfFilm = findFilmNodes(canvas);
      const unused = findUnused(canvas);
      const removed = await readMedia(canvas.nodes.filter(({ id }) => unused.has(id)));
      const left = [
        ...media.filter(({ node, print }) => isOfFilm(node) && ![...cut.media, ...now.files].includes(print)),
        ...removed.filter(({ print }) => cut.media.includes(print) && now.files.includes(print)),
      ];
      if (left.length > 0) return left.map(({ node }) => nodeDisplayLabel(node));
    }
    // The cut is there, and paid for, though its folder of films may be a link to another place.
    await keepMadeFrom(workspace, {
      cut: { at, media: media.map(({ print }) => print), ...words, frame: aspectRatio },
    }).catch(console.warn);
    return [];
  };
}

/** When the editor of the present cut began, in milliseconds: he knew what had been said until then. */
export async function readCutTime(place: Place): Promise<number | undefined> {
  return (await readMadeFrom(folderOf(place))).cut?.at;
}

/** With the frame of its project. */
type FramedCanvas = Canvas & { aspectRatio?: AspectRatio };

async function findStep(workspace: string, canvas: FramedCanvas, sources?: FilmSources): Promise<FilmStep> {
  if (!sources || isUntouchedComposition(sources.text)) return 'none';
  // It can't be rendered.
  if (sources.missing.length > 0) return 'behind';
  const madeFrom = await readMadeFrom(workspace);
  if (await isBehind(workspace, canvas, sources, madeFrom)) return 'behind';
  return (await showsPage(workspace, sources, madeFrom)) ? 'film' : 'cut';
}

/** A sound that has become longer by as many seconds would be cut off audibly. */
const HEARD = 0.15;

async function isBehind(
  workspace: string,
  canvas: FramedCanvas,
  { files, text }: FilmSources,
  { cut }: MadeFrom,
): Promise<boolean> {
  const { media, lines, drawn, sounds } = await readCutSources(canvas);
  const isAwaited = findAwaitedMedia(canvas);
  const left = media.filter(({ node, print }) => !files.includes(print) && isAwaited(node));
  if (!cut) {
    const page = await timeOf(join(workspace, COMPOSITION_FILE));
    const times = await Promise.all(left.map(({ path }) => timeOf(path)));
    return times.some((time) => time > page);
  }
  // What the editor has left out stays out, and what is gone from the canvas should not stay in the film.
  const now = new Set(media.map(({ print }) => print));
  const fits = (address: string, seconds: number) => seconds - (cut.sounds?.[address] ?? seconds) < HEARD;
  return (
    isOfOldFrame(canvas, text, cut.frame) ||
    lines !== cut.lines ||
    drawn !== (cut.drawn ?? drawn) ||
    Object.entries(sounds).some(([address, seconds]) => !fits(address, seconds)) ||
    left.some(({ print }) => !cut.media.includes(print)) ||
    cut.media.some((print) => !now.has(print) && files.includes(print))
  );
}

/**
 * An episode that has kept the old frame, as finished ones do when another gets a new one, keeps its page, too. That may
 * have been cut when the project had a `frame` of which this episode has nothing.
 */
function isOfOldFrame(canvas: FramedCanvas, page: string, frame: AspectRatio | undefined): boolean {
  const { aspectRatio = frame } = canvas;
  if (frame === undefined || aspectRatio === undefined || frame === aspectRatio) return false;
  const cut = cutOf(page);
  const own = cut ? nearestAspectRatio(cut.width, cut.height) : frame;
  return own !== aspectRatio && followFrame(canvas, own, aspectRatio).size === 0;
}

/**
 * What a cut takes from its canvas: finished media of its shots, and the user's own films and sounds there, that no other
 * node of the film works on; the lines with their times; and what the page draws itself, such as the numbers of a chart.
 */
async function readCutSources(canvas: Canvas) {
  const { nodes, edges } = canvas;
  const unused = findUnused(canvas);
  const isAwaited = findAwaitedMedia(canvas);
  const workers = new Set(
    nodes.flatMap((node) => (isAiNodeType(node.type) && isAwaited(node) ? [node.id] : [])),
  );
  const used = new Set(edges.flatMap(({ source, target }) => (workers.has(target) ? [source] : [])));
  const isOfFilm = findFilmNodes(canvas);
  const made = nodes.flatMap((node) => {
    const isBeside = node.type in BROUGHT_FIELDS && !isOfFilm(node);
    const isOther = used.has(node.id) || unused.has(node.id) || isBeside;
    const address = isOther ? undefined : mediumOf(node);
    return address ? { node, address, seconds: node.data.resultDuration } : [];
  });
  const shots = nodes.flatMap((node) => collectStoryboardShots(node));
  const lines = shots.map(({ id, dialogue, duration }) => [id, dialogue, duration]);
  const drawn = shots.flatMap((shot) => (isGraphic(shot.shotType) ? [[shot.id, sightOf(shot)]] : []));
  const media = await readMedia(made.map(({ node }) => node));
  // Nobody notes the length of what the user has recorded himself, and he may put the next one in its place.
  const recorded = media.flatMap(({ node, path }) => (node.type === 'audio' ? { node, path } : []));
  const measured = await Promise.all(
    recorded.map(async ({ node, path }) => ({ address: mediumOf(node)!, seconds: await lengthOf(path) })),
  );
  const sounds = Object.fromEntries(
    [...made, ...measured].flatMap(({ address, seconds }) =>
      typeof seconds === 'number' && seconds > 0 ? [[address, seconds]] : [],
    ),
  );
  return { media, lines: hashOf(JSON.stringify(lines)), drawn: hashOf(JSON.stringify(drawn)), sounds };
}

/** The media of these nodes, as far as they are there. */
export async function readMedia(nodes: readonly CanvasNode[]) {
  const media = await mapInPieces(nodes, async (node) => {
    try {
      const path = await resolveAssetUrlToPath(mediumOf(node) ?? '');
      return { node, path, print: await fingerprintOf(path) };
    } catch {
      return undefined;
    }
  });
  return media.filter((found) => found !== undefined);
}

/** Where nodes hold a film or a sound that the user has brought. */
const BROUGHT_FIELDS = { video: 'videoUrl', audio: 'audioUrl' } as const;

/** What an editor may cut in: a medium that was made, or one that the user has brought. */
function mediumOf(node: CanvasNode): string | undefined {
  const field = ownValue<string>(BROUGHT_FIELDS, node.type);
  return field ? textOf(node.data[field]) : madeMediumOf(node);
}

async function showsPage(workspace: string, sources: FilmSources, { film }: MadeFrom): Promise<boolean> {
  const newest = await findNewestFilm(workspace);
  if (!newest) return false;
  const print = await fingerprintOf(newest.path).catch(() => undefined);
  if (film && film.film === print) return film.page === sources.page && isSame(film.files, sources.files);
  // Rendered by an earlier version, or by other means.
  return newest.time >= Math.max(sources.mediaAt, await timeOf(join(workspace, COMPOSITION_FILE)));
}

async function findNewestFilm(workspace: string): Promise<{ path: string; time: number } | undefined> {
  const folder = join(workspace, 'exports');
  const names = (await readdir(folder).catch(() => [])).filter(isFinalExport);
  const films = await Promise.all(
    names.map(async (name) => ({ path: join(folder, name), time: await timeOf(join(folder, name)) })),
  );
  return films.sort((one, other) => other.time - one.time)[0];
}

/** The user's own films that belong to that of the canvas. */
function findOwnFilms(canvas: Canvas): CanvasNode[] {
  const isOfFilm = findFilmNodes(canvas);
  return canvas.nodes.filter((node) => node.type === 'video' && mediumOf(node) && isOfFilm(node));
}

function countMedia(reading: MediaReading, canvas: Canvas): FilmState['media'] {
  const { media, left } = readFilmPress(reading);
  const count = (all: readonly Medium[], state: Medium['state']) =>
    all.filter((medium) => medium.state === state).length;
  const ofRuns = [...reading.values()].filter(isMadeByRun);
  const [generating, done] = [count(ofRuns, 'generating'), count(ofRuns, 'done')];
  return {
    total: findOwnFilms(canvas).length + done + generating + media.length + left.length,
    generating,
    missing: count(media, 'missing'),
    outdated: count(media, 'outdated'),
    left,
    ofWords: findWordFilms(canvas, media),
  };
}
