import { mkdir, statfs } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { gsapFiles } from '../assets';
import type { Composition, Media } from '../composition/Composition';
import { resolveAddress } from '../composition/resolveAddress';
import { gsapFile } from '../composition/servedPage';
import { openWorkspace, type Workspace } from '../composition/Workspace';
import { chooseEngine } from '../engine/chooseEngine';
import type { FramePage } from '../engine/Engine';
import { failWith, messageOf, Problem } from '../Problem';
import { type MediaFacts, probeMedia, type VideoFacts } from '../probeMedia';
import { makeScratchFolder } from '../running';
import { runTool } from '../runTool';
import { openFilmServer } from '../server/openFilmServer';
import { readWorkspacePage, Site } from '../server/Site';
import { captureFilm } from './captureFilm';
import { openEncoder } from './Encoder';
import { isHeard, mixSound, SOUND_RATE, type Voice } from './mixSound';
import { publish, removeLeftovers, unfinishedName } from './publish';
import { planRender, type RenderOrder } from './RenderPlan';
import { VideoFrames } from './VideoFrames';

export interface RenderOptions extends RenderOrder {
  folder: string;
  output?: string;
  /** One line of progress. Callers look for the words "render" and "encode" in it. */
  report(line: string): void;
}

/** The workspace's page as a video. A render that fails or is stopped leaves the earlier film as it was. */
export async function renderFilm(options: RenderOptions): Promise<void> {
  const { report } = options;
  report('Prepare the film');
  const workspace = openWorkspace(options.folder);
  const scratch = await makeScratchFolder();
  const page = await readWorkspacePage(workspace);
  const composition = checked(page.composition);
  const plan = planRender(composition, options);
  const output = resolve(
    options.folder,
    options.output ?? join('renders', defaultName(composition, options)),
  );
  await mkdir(dirname(output), { recursive: true }).catch(failWith('The film has no place'));
  await removeLeftovers(output);
  await Promise.all([
    needSpace(dirname(output), 20e6),
    needSpace(scratch, 20e6 + composition.duration * SOUND_RATE * 4),
  ]);

  let videos: VideoFrames[] = [];
  const site = new Site({
    workspace,
    scratch,
    media: 'film',
    frameAncestors: "'self'",
    readPage: async () => page,
    picture: async (media, frame) => videos.find(({ span }) => span.media === media)?.at(frame),
  });
  const [sources, engine] = await Promise.all([
    findSources(workspace, composition, (address) => site.files.file(address)),
    chooseEngine(scratch),
    runTool('ffmpeg', ['-version']),
  ]);
  videos = sources.flatMap(({ media, file, facts }, index) =>
    media.kind === 'video' && hasVideo(facts) ? [new VideoFrames(index, file, media, facts, plan)] : [],
  );
  for (const video of videos) video.pass(0);
  site.settings = { fps: plan.rate.frames / plan.rate.seconds, videos: videos.map(({ span }) => span) };

  const server = await openFilmServer(site);
  const open = (): Promise<FramePage> => engine.open(server, composition, plan.picture);
  const frames = captureFilm(plan, open);
  // The browsers open the page while the sound is mixed.
  const first = frames.next();
  first.catch(() => {});
  const { start, duration } = composition;
  const heard = sources.filter(
    ({ media, facts }) => facts.audio && isHeard(media, start, duration, page.movesVolumes),
  );
  const voices =
    page.movesVolumes && heard.length > 0
      ? await withLevels(heard, sources, plan.frames, open).catch(failWith('The sound could not be mixed'))
      : heard;
  const sound = voices.length > 0 ? join(scratch, 'sound') : undefined;
  if (sound) {
    await mixSound(voices, start, plan.frames / site.settings.fps!, sound).catch(
      failWith('The sound could not be mixed'),
    );
  }

  const unfinished = unfinishedName(output);
  const encoder = await openEncoder(plan, composition, sound, unfinished);
  const progress = progressReporter(plan.frames, report);
  let done = 0;
  try {
    for (let next = await first; !next.done; next = await frames.next()) {
      await encoder.add(next.value);
      progress(++done);
      for (const video of videos) video.pass(done);
    }
  } catch (error) {
    // The page only knows that a picture did not come.
    throw videos.find(({ failure }) => failure)?.failure ?? error;
  }
  report('Encode film');
  server.close();
  await encoder.finish();
  await publish(unfinished, output);
}

function checked(composition: Composition | undefined): Composition {
  if (!composition) {
    throw new Problem('The page has no root: give one element the attribute data-composition-id');
  }
  if (!(composition.duration > 0)) {
    throw new Problem('The film has no length: give the root element data-duration in seconds');
  }
  if (!(composition.width > 0 && composition.height > 0)) {
    throw new Problem('The film has no size: give the root element data-width and data-height in pixels');
  }
  return { ...composition, width: Math.round(composition.width), height: Math.round(composition.height) };
}

interface Source {
  media: Media;
  file: string;
  facts: MediaFacts;
}

/** All files of the film, or one failure that names everything that is missing. */
async function findSources(
  workspace: Workspace,
  { media, files }: Composition,
  find: (address: string) => Promise<string>,
): Promise<Source[]> {
  const known = new Map<string, Promise<Omit<Source, 'media'>>>();
  const source = async (address: string): Promise<Omit<Source, 'media'>> => {
    const file = await find(address);
    const facts = await probeMedia(file).catch((error) => {
      throw error instanceof Problem ? error : new Error('it is damaged or no media file');
    });
    if (!facts.video && !facts.audio) throw new Error('it holds neither pictures nor sound');
    return { file, facts };
  };
  const problems = new Map<string, string>();
  const needed = files.filter(
    (address) => !gsapFile(address, gsapFiles()) && resolveAddress(workspace, address).kind !== 'inline',
  );
  const found = await Promise.all([
    ...needed.map(async (address) => {
      await find(address).catch((error) => problems.set(address, messageOf(error)));
      return [];
    }),
    ...media.map(async (media) => {
      const { address } = media;
      const facts = known.get(address) ?? source(address);
      known.set(address, facts);
      try {
        return [{ media, ...(await facts) }];
      } catch (error) {
        if (error instanceof Problem) throw error;
        problems.set(address, messageOf(error));
        return [];
      }
    }),
  ]);
  if (problems.size > 0) {
    const list = [...problems].map(([address, reason]) => `${address} (${reason})`).join(', ');
    throw new Problem(`The page names files that cannot be used: ${list}`);
  }
  return found.flat();
}

/** Asks the page how loud its sounds are at each frame: its scripts may fade them. */
async function withLevels(
  heard: Source[],
  sources: Source[],
  frames: number,
  open: () => Promise<FramePage>,
): Promise<Voice[]> {
  const page = await open();
  const volumes = await page.volumes(frames).finally(() => page.close());
  return heard.map((source) => {
    const { media } = source;
    const levels = volumes[sources.indexOf(source)] ?? [media.volume];
    const [volume = media.volume] = levels;
    return levels.every((level) => level === volume)
      ? { ...source, media: { ...media, volume } }
      : { ...source, levels };
  });
}

function hasVideo(facts: MediaFacts): facts is MediaFacts & { video: VideoFacts } {
  return facts.video !== undefined;
}

async function needSpace(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize < bytes)
    throw new Problem(`The disk is full: there is no room for the film in ${folder}`);
}

function defaultName({ id }: Composition, { format }: RenderOrder): string {
  const name = id.replace(/[^\p{L}\p{N}_-]+/gu, '-');
  return format === 'png-sequence' ? name : `${name}.${format}`;
}

/** At most one line a percent and two a second: a failure shows them all to the user. */
function progressReporter(frames: number, report: (line: string) => void): (done: number) => void {
  let percent = -1;
  let last = 0;
  return (done) => {
    const now = Date.now();
    const share = Math.floor((done / frames) * 100);
    if (share === percent || now - last < 500) return;
    percent = share;
    last = now;
    report(`Render frame ${done}/${frames}`);
  };
}
