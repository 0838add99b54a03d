/*
 * Turns a workspace's page into a finished film: it reads the page, finds its media, mixes the
 * sound, draws the frames and encodes them. Frames are drawn by browser pages that a local server
 * supplies, and pass one by one to the encoder, which writes to an unfinished file beside the
 * output. Only a complete file is put in the output's place. Sound has to be ready before the
 * encoder opens, so the first frame is asked for earlier and both are prepared together.
 */
import { statfs } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { makeFolder, resolveInside } from '../../../files';
import { gsapFiles } from '../assets';
import { type Composition, filmable } from '../composition/Composition';
import { readPageFacts } from '../composition/readPageFacts';
import { openWorkspace } from '../composition/Workspace';
import { chooseEngine } from '../engine/chooseEngine';
import type { FramePage } from '../engine/Engine';
import { NamedFiles } from '../files/NamedFiles';
import { UsableFiles } from '../files/UsableFiles';
import { failWith, Problem } from '../Problem';
import type { MediaFacts, VideoFacts } from '../probeMedia';
import { makeScratchFolder } from '../running';
import { runTool } from '../runTool';
import { openFilmServer } from '../server/openFilmServer';
import { Site } from '../server/Site';
import { captureFilm, openForFilm } from './captureFilm';
import { openEncoder } from './Encoder';
import { findSources } from './findSources';
import { makeSound } from './makeSound';
import { SOUND_RATE } from './mixSound';
import { publish, removeLeftovers, unfinishedName } from './publish';
import { planRender, type RenderOrder } from './RenderPlan';
import { VideoFrames } from './VideoFrames';

export interface RenderOptions extends RenderOrder {
  /**
   * A relative `output` is resolved against this folder, not against the one the program was
   * started in.
   */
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
  const page = await readPageFacts(workspace);
  const composition = filmable(page.composition);
  const plan = planRender(composition, options);
  const output = options.output
    ? resolve(options.folder, options.output)
    : ownPlace(options.folder, join('renders', defaultName(composition, options)));
  await makeFolder(dirname(output)).catch(failWith('The film has no place'));
  // Needs the folder to exist, and comes before the new film is begun: it may put back an earlier
  // film that a killed render had set aside.
  await removeLeftovers(output);
  // Checked before the long work starts. The scratch folder needs four more bytes for each sample
  // of the sound: at 48,000 samples a second, a minute adds 11.5 MB.
  await Promise.all([
    needSpace(dirname(output), 20e6),
    needSpace(scratch, 20e6 + composition.duration * SOUND_RATE * 4),
  ]);

  // Filled in below, once the sources are known. The site's `picture` looks the list up at each
  // request, so it must open this same variable and not a copy.
  let videos: VideoFrames[] = [];
  const files = new NamedFiles(workspace, scratch);
  const site = new Site({
    workspace,
    files,
    media: 'film',
    frameAncestors: "'self'",
    readPage: async () => page,
    picture: async (media, frame) => videos.find(({ span }) => span.media === media)?.at(frame),
  });
  // The version is not used: asking for it makes a missing FFmpeg fail here, before any frame is
  // drawn.
  const [sources, engine] = await Promise.all([
    findSources(composition, new UsableFiles(workspace, files, gsapFiles())),
    chooseEngine(scratch),
    runTool('ffmpeg', ['-version']),
  ]);
  // `index` counts all sources, sounds included, so a video's number stays that of its place in
  // `sources`.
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
  // Should the first frame fail while the sound is being mixed, nobody is waiting for it yet, and
  // Node would end the process over an unhandled rejection. The error is not lost: awaiting
  // `first` in the loop throws it.
  first.catch(() => {});
  const askVolumes = async () => {
    const asked = await openForFilm(open);
    return asked.volumes(plan.frames).finally(() => asked.close());
  };
  // A page is opened to ask for the volumes only if the page moves them.
  const sound = await makeSound(
    sources,
    plan,
    join(scratch, 'sound'),
    page.movesVolumes ? askVolumes : undefined,
  ).catch(failWith('The sound could not be mixed'));

  const unfinished = unfinishedName(output);
  const encoder = await openEncoder(plan, composition, sound, unfinished);
  const progress = progressReporter(plan.frames, report);
  let done = 0;
  try {
    // The next frame is asked for after the encoder has taken the last one, so frames do not pile
    // up here.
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
  await publish(unfinished, output, plan.format);
}

function hasVideo(facts: MediaFacts): facts is MediaFacts & { video: VideoFacts } {
  return facts.video !== undefined;
}

async function needSpace(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await statfs(folder);
  if (bavail * bsize < bytes)
    throw new Problem(`The disk is full: there is no room for the film in ${folder}`);
}

/** Nobody has named this place, and the workspace may come from a stranger: no link in it may lead to another one. */
function ownPlace(folder: string, path: string): string {
  const place = resolveInside(folder, path);
  if (!place) throw new Problem(`${path} leads out of the project: name another place with --output`);
  return place;
}

/**
 * `../My film` becomes `-My-film`: dots, slashes and spaces turn into hyphens, so the id cannot
 * name another folder.
 */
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
    // `percent` changes only when a line is written, so a share held back by the half second is
    // told by a later frame.
    if (share === percent || now - last < 500) return;
    percent = share;
    last = now;
    report(`Render frame ${done}/${frames}`);
  };
}
