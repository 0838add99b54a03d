/*
 * Puts a project through a long row of requests and direct calls after some of its folders or
 * texts have been replaced by links or pipes. One template is built before all tests; each test
 * unpacks copies of it, one as the project and, for the link tests, another as the user's own
 * folder. liveWithIt then runs its steps in a fixed order and notes which were refused and where
 * the private word turned up. The handlers, the database and the silenced console are shared by
 * the whole run, while useFreshHome is called again before each test.
 */
import { execFileSync } from 'node:child_process';
import {
  appendFileSync,
  cpSync,
  lstatSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { placeNamed } from '../common/project';
import { RequestContext } from '../platform/agents';
import { openDatabase } from '../platform/database';
import { resolveInside, writeFileAtomic } from '../platform/files';
import { ask, dataOf } from '../tests/askAsWindow';
import { plainWorkspaceFiles as files, makeProject, useFreshHome } from '../tests/projects';
import { cleanupZeravurarusCache, deleteRenderWorkDirs, scanZeravurarusCache } from './compositions';
import { keepMadeFrom } from './compositions/film/MadeFromFile';
import { FontCatalogService } from './compositions/fonts/FontCatalogService';
import { assignMediaElementIds } from './compositions/render/assignMediaElementIds';
import { getProjectsDir } from './folders';
import {
  createProject,
  deleteAllTalkPictures,
  deleteTalkPictures,
  exportSync,
  fileWatcher,
  folderOf,
  getProjectDir,
  keepTalkPicture,
  registerAssetHandlers,
  registerFileHandlers,
  registerPipelineHandlers,
  registerProjectHandlers,
  resolveCanvasMediaOutput,
} from './projects';
import { readThumbnail } from './projects/assets/thumbnails';
import { applyAdaptationDecision, readAdaptationProposal, registerSeriesHandlers } from './series';
import { createSkillsWorkspace } from './skills';

// A project that somebody else has packed may hold links, wherever the studio keeps something. Here one name after the
// other is a link into a folder of the user's, in which everything looks as if it belonged to the project. Nothing there
// may change, and none of its text may come in, where agents read it and can send it away.

const ID = 'drama';
/**
 * A path without its ending: the setup adds '.mp3', '.wav' and the endings of the two intermediate
 * files, and the table of links uses the latter again.
 */
const VOICE = 'assets/audio/characters/char-narrator';
/**
 * The setup gives this time to whatever the template holds. A file that a step writes again with
 * the very same bytes therefore still shows up in look, by its new time.
 */
const OLD = new Date('2020-01-01');
/** Stands in each text of the user's. */
const PRIVATE = 'a private word';
/**
 * Each of these must exist in the unpacked project: the tests remove them with rmSync without
 * force, which throws for a missing file.
 */
const TEXTS = [
  'characters/char-narrator.json',
  'compositions/page.html',
  'episodes/ep-001/canvas.json',
  'episodes/ep-001/episode.json',
  'episodes/ep-001/fonts/font-face.css',
  'episodes/ep-001/index.html',
  'episodes/ep-001/script.md',
  'episodes/ep-002/ppt-pdf.md',
  'fonts/font-face.css',
  'index.html',
  'locations/loc-a.json',
  'series-bible.json',
  'series-bible.md',
  'skills/style/SKILL.md',
];
const database = openDatabase(':memory:');
const fonts = new FontCatalogService({ db: database });
/**
 * Lies directly in the temporary folder, so it can be filled once and copied by each test.
 */
const template = mkdtempSync(join(tmpdir(), 'packed-'));

registerAssetHandlers();
registerFileHandlers({ getAssetServerUrl: () => '' });
registerPipelineHandlers();
registerSeriesHandlers({ files });
registerProjectHandlers({
  files,
  deleteRenderWorkDirs,
  database: () => database,
  forgetAgentWork: async () => undefined,
  closeStudios: async () => undefined,
});
// Many steps are meant to fail here, and what they report would bury the result of the tests.
vi.spyOn(console, 'error').mockReturnValue();
vi.spyOn(console, 'warn').mockReturnValue();

// Vitest takes a function that beforeEach returns for a cleanup and calls it after the test; void
// keeps the result of useFreshHome from being handed on.
beforeEach(() => void useFreshHome());
// Watchers left running would outlive the tests.
afterAll(() => {
  fileWatcher.stopAll();
  exportSync.stopAll();
});

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
/**
 * Stands in research.md for the shorten step. It asks for two episodes where the project is
 * created with three, so accepting it makes the series shorter, and lengthen afterwards has an
 * episode to add again.
 */
const PROPOSAL = {
  ...{ episodeCount: 2, genrePlaybookId: 'revenge', cutSummary: '删去支线', conflicts: [] },
  ...{ sourceKind: 'novel', hasMaterialChanges: true },
};

beforeAll(async () => {
  useFreshHome();
  const sourceMaterial = { kind: 'novel', fileName: 'book.txt', content: '从前……' } as const;
  const request = { topic: 'Drama', projectType: 'short-drama', episodeCount: 3, sourceMaterial } as const;
  const project = await createProject(request, files);
  cpSync(getProjectDir(project.id), template, { recursive: true });
  // The fixed id lets the steps and paths name the project before it is made. JSON.stringify
  // leaves out a field that is undefined, so a project.json written that way has no
  // planArtifactSchemaVersion.
  const unmigrated = Object.assign({}, project, { id: ID, planArtifactSchemaVersion: undefined });
  await makeProject(unmigrated);
  // Replaces the file copied above, which still names the id that createProject gave.
  cpSync(join(getProjectDir(ID), 'project.json'), join(template, 'project.json'));

  // Paths count from the template's root. The content matters only where a step reads it;
  // elsewhere a single 'x' is enough to make the file exist.
  const put = (path: string, content: string | Buffer = 'x') => {
    mkdirSync(dirname(join(template, path)), { recursive: true });
    writeFileSync(join(template, path), content);
  };
  put('research.md', `\`\`\`adaptation-proposal\n${JSON.stringify(PROPOSAL)}\n\`\`\`\n`);
  for (const page of ['index.html', 'compositions/page.html']) put(page, '<video src="a.mp4"></video>');
  // The series root and its first episode get the same set, since several steps work in both: the
  // empty prefix gives 'renders/film.mp4', the other 'episodes/ep-001/renders/film.mp4'.
  for (const workspace of ['', 'episodes/ep-001/']) {
    for (const name of ['film.mp4', 'film.meta.json', 'work-1/frame.png']) put(`${workspace}renders/${name}`);
    for (const name of ['up.png', 'made.png']) put(`${workspace}assets/images/${name}`, PICTURE);
    put(`${workspace}assets/images/.11111111-1111-1111-1111-111111111111.tmp`);
    put(`${workspace}exports/.made-from.json`);
    put(`${workspace}fonts/font-face.css`);
  }
  for (const ending of ['.mp3', '.wav', '.importing.wav', '.voice-restore.bak']) put(VOICE + ending);
  put('assets/anchors/characters/made.png');
  put('locations/loc-a.json', '{"id": "loc-a", "name": "A", "timeVariants": []}');
  put('episodes/ep-001/storyboard.md', '## VERSION_001\n\n| 镜头 |\n');
  // Leaves the second episode with ppt-pdf.md but no storyboard.md, which is what the outdated
  // step finds when it marks that storyboard as stale.
  rmSync(join(template, 'episodes/ep-002/storyboard.md'));
  put('episodes/ep-002/ppt-pdf.md', '# 第一页');
  put('skills/style/SKILL.md');
  put('.talk/0123456789abcdef0123456789abcdef.png');
  put('.thumbnails/a.webp');
  put('.zeravurarus/film.tmp-1');
  // Has to be the last step, as anything written later would carry the present time.
  for (const path of list(template)) utimesSync(join(template, path), OLD, OLD);
});

/**
 * Sorted, so that two listings of the same folder compare equal whatever order the file system
 * gives.
 */
const list = (folder: string) => readdirSync(folder, { recursive: true, encoding: 'utf8' }).sort();

function unpack(folder: string): string {
  // Without the kept timestamps each copy would look freshly changed, and OLD would be of no use.
  cpSync(template, folder, { recursive: true, preserveTimestamps: true });
  return folder;
}

/** Puts the user's word into each text. */
function fillWithWords(folder: string): void {
  for (const path of list(folder)) {
    const file = join(folder, path);
    // An object gets the word as one more field and so can still be parsed. A JSON file that holds
    // no object, like film.meta.json with its 'x', stays as it is, for the pattern below does not
    // match its ending either.
    if (path.endsWith('.json') && lstatSync(file).isFile() && readFileSync(file, 'utf8').startsWith('{')) {
      writeFileSync(file, JSON.stringify({ ...JSON.parse(readFileSync(file, 'utf8')), note: PRIVATE }));
    } else if (/\.(md|css|html)$/.test(path)) appendFileSync(file, `\n${PRIVATE}\n`);
  }
}

/** The files of a folder that hold the user's word; what a link leads to lies elsewhere. */
function findWords(folder: string): string[] {
  // Latin-1 turns each byte into one character, so pictures and sounds can be searched like texts,
  // and the word, being plain ASCII, is found unchanged.
  return list(folder)
    .filter((path) => resolveInside(folder, path))
    .map((path) => join(folder, path))
    .filter((file) => lstatSync(file).isFile() && readFileSync(file, 'latin1').includes(PRIVATE));
}

/** What each file holds, and when it was changed. */
function look(folder: string) {
  // Folders and links give only their path. Of a file the first 200 characters are compared; a
  // change further on is told by the time.
  return list(folder).map((path) => {
    const file = join(folder, path);
    const found = lstatSync(file);
    return found.isFile() ? [path, found.mtimeMs, readFileSync(file, 'latin1').slice(0, 200)] : [path];
  });
}

/** Six seconds of silence. */
function makeSound(): string {
  const file = join(process.env.HOME!, 'voice.wav');
  const head = Buffer.from(
    '524946460000000057415645666d74201000000001000100401f0000401f0000010008006461746100000000',
    'hex',
  );
  // In a plain WAV header of 44 bytes, offset 40 holds the length of the sound data. 48,000 bytes
  // for six seconds make 8,000 a second, and 128 is the zero level of 8-bit sound.
  head.writeUInt32LE(48_000, 40);
  writeFileSync(file, Buffer.concat([head, Buffer.alloc(48_000, 128)]));
  return file;
}

/** A user's day with the project, up to its deletion. Answers what was refused, and why, and what came in. */
async function liveWithIt(): Promise<{ refused: Record<string, string>; cameIn: string[] }> {
  const projects = getProjectsDir();
  const folder = getProjectDir(ID);
  const whole = { projectId: ID };
  const episode = { projectId: ID, episodeId: 'ep-001' };
  const narrator = { projectId: ID, characterId: 'char-narrator' };
  // Functions rather than paths, because finding the episode's folder may throw. Called within a
  // step, such a failure is noted for that step; called here, it would end the whole run.
  const workspaces = [() => folder, () => folderOf(placeNamed(episode))];
  // The root comes first. If the work is refused there, the episode is not reached in that step.
  const inBoth = async (work: (workspace: string) => Promise<unknown>) => {
    for (const workspace of workspaces) await work(workspace());
  };
  // Does what a generator does: asks where a picture belongs, then writes it there. A refusal may
  // come from either call.
  const make = async (place: object) => {
    const { outputDir } = await resolveCanvasMediaOutput({ ...whole, mediaDir: 'images', ...place });
    await writeFileAtomic(join(outputDir, 'made.png'), PICTURE);
  };
  // Scans anew each time, since the steps before have changed what there is to clean.
  const clean = async (scope: 'tempFiles' | 'all') =>
    cleanupZeravurarusCache(projects, { scope, projectIds: [ID] }, await scanZeravurarusCache(projects));

  // The order counts, and an object keeps its string keys as they are written. Voices are imported
  // before they are cleared, the series is shortened before it is lengthened, and the deletions of
  // the project close the row.
  const steps: Record<string, () => Promise<unknown>> = {
    list: () => dataOf(ask('project:list')),
    open: () => dataOf(ask('project:open', whole)),
    listAssets: () => dataOf(ask('asset:list', whole)),
    upload: () => dataOf(ask('asset:upload', { ...whole, fileName: 'up.png', data: PICTURE })),
    uploadToEpisode: () => dataOf(ask('asset:upload', { ...episode, fileName: 'up.png', data: PICTURE })),
    make: () => make({}),
    makeInEpisode: () => make({ episodeId: 'ep-001' }),
    makeAnchor: () => make({ targetRelativeDir: 'anchors/characters' }),
    shrink: () => readThumbnail(ID, join(folder, 'assets/images/up.png'), 320),
    deleteAsset: () => dataOf(ask('asset:delete', { ...whole, fileName: 'up.png' })),
    deleteInEpisode: () => dataOf(ask('asset:delete', { ...episode, fileName: 'up.png' })),
    talk: () => keepTalkPicture(ID, { mimeType: 'image/png', data: PICTURE.toString('base64') }),
    forgetTalk: () => deleteTalkPictures(ID, { shown: new Set(), gone: new Set() }),
    documents: () => dataOf(ask('pipeline:listStageDocuments', episode)),
    document: () => dataOf(ask('pipeline:getStageDocument', { ...episode, stageId: 'script' })),
    outdated: () =>
      dataOf(ask('pipeline:markStageStale', { ...whole, episodeId: 'ep-002', stageId: 'storyboard' })),
    renameEpisode: () => dataOf(ask('series:renameEpisode', { ...episode, title: 'Renamed' })),
    review: () => dataOf(ask('series:runContinuityReview', whole)),
    // The project is named only by the request context, which must be the same for opening the
    // workspace and for getting the skill.
    loadSkill: async () => {
      const workspace = await createSkillsWorkspace({}, false);
      const requestContext = new RequestContext([['projectId', ID]]);
      await workspace.open(requestContext);
      return workspace.skills.get('style', requestContext);
    },
    cast: () => dataOf(ask('series:saveCharacter', { ...whole, id: 'char-narrator', record: { name: 'N' } })),
    location: () => dataOf(ask('series:saveLocation', { ...whole, id: 'loc-a', name: 'A' })),
    voice: () =>
      dataOf(
        ask('series:importCharacterReferenceAudio', {
          ...{ ...narrator, source: 'manual', sourcePath: makeSound() },
        }),
      ),
    noVoice: () => dataOf(ask('series:clearCharacterReferenceAudio', narrator)),
    readyFilm: () => inBoth(assignMediaElementIds),
    fonts: async () => {
      const [font] = await fonts.getBundledCatalogFontSpecs();
      await inBoth((workspace) => fonts.materializeFontsToDir(join(workspace, 'fonts'), [font!]));
    },
    noteFilm: () => inBoth((workspace) => keepMadeFrom(workspace, {})),
    listFilms: () => dataOf(ask('file:readDir', { ...whole, episodeId: undefined })),
    deleteFile: () =>
      dataOf(ask('file:delete', { ...whole, path: 'episodes/ep-001/assets/images/made.png' })),
    deleteFolder: () => dataOf(ask('file:exists', { ...episode, path: 'assets', remove: true })),
    // The decision has to carry the hash of the proposal it answers, so the proposal is read
    // first; if that fails, the step counts as refused.
    shorten: async () => {
      const { proposalHash } = await readAdaptationProposal(ID);
      await applyAdaptationDecision(ID, 'accept_recommended', proposalHash, undefined, files);
    },
    lengthen: () => dataOf(ask('series:addEpisode', { ...whole, title: 'New' })),
    // Searches the project's own files for words that earlier steps have copied in without
    // answering them. It must run before the cleaning and the deletion, and it notes whole file
    // paths where the loop below notes names of steps.
    look: async () => void cameIn.push(...findWords(folder)),
    cleanTemporary: () => clean('tempFiles'),
    cleanAll: () => clean('all'),
    forgetAllTalk: deleteAllTalkPictures,
    bin: () => dataOf(ask('project:delete', whole)),
    delete: () => dataOf(ask('project:delete', { ...whole, permanent: true })),
  };
  const refused: Record<string, string> = {};
  const cameIn: string[] = [];
  // One step after the other, and a failure does not stop the rest, so a single run shows how
  // every step deals with the link.
  for (const [name, step] of Object.entries(steps)) {
    try {
      const answer = await step();
      // JSON.stringify gives undefined for a step that answers nothing, hence the optional call.
      if (JSON.stringify(answer)?.includes(PRIVATE)) cameIn.push(name);
    } catch (error) {
      refused[name] = (error as Error).message;
    }
  }
  return { refused, cameIn };
}

// Each row names what becomes a link, then the steps that must be refused for it. An empty list
// asks only that the user's folder stays unchanged and no word comes in; other steps may fail
// without failing the test.
test.each([
  ['.deleted', []],
  ['.talk', ['talk', 'forgetTalk']],
  ['.thumbnails', ['shrink']],
  ['.zeravurarus', []],
  ['assets', ['listAssets', 'upload', 'make', 'makeAnchor', 'deleteAsset', 'voice', 'noVoice']],
  ['assets/anchors/characters', ['makeAnchor']],
  ['assets/images', ['upload', 'make', 'deleteAsset']],
  ['assets/audio/characters', ['voice', 'noVoice']],
  [`${VOICE}.importing.wav`, ['voice']],
  [`${VOICE}.voice-restore.bak`, ['voice', 'noVoice']],
  ['characters', ['cast', 'voice', 'noVoice']],
  ['compositions', ['readyFilm']],
  ['exports', ['listFilms', 'noteFilm']],
  ['fonts', ['fonts']],
  ['locations', ['location']],
  ['renders', []],
  ['episodes', ['open', 'listAssets', 'shorten', 'lengthen']],
  ['episodes/ep-001', ['open', 'makeInEpisode', 'deleteFile', 'deleteFolder']],
  ['episodes/ep-001/assets', ['uploadToEpisode', 'makeInEpisode', 'deleteInEpisode']],
  ['episodes/ep-001/exports', ['noteFilm']],
  ['episodes/ep-001/fonts', ['fonts']],
  ['episodes/ep-003', ['lengthen']],
])('where %s is a link, what it leads to stays as it is', async (name, told) => {
  const documents = unpack(join(process.env.HOME!, 'Documents'));
  // The template has no '.deleted', so the first row needs something for its link to lead to.
  writeFileSync(join(documents, '.deleted'), 'a letter');
  fillWithWords(documents);
  const before = look(documents);
  const link = join(unpack(getProjectDir(ID)), name);
  // With force, a name that the project lacks is no error.
  rmSync(link, { recursive: true, force: true });
  symlinkSync(join(documents, name), link);

  const { refused, cameIn } = await liveWithIt();
  expect(look(documents)).toEqual(before);
  expect(cameIn).toEqual([]);
  // The message says that a link points outside the project. A step that was not refused gives
  // undefined and fails here, and the second argument of expect names it.
  for (const step of told) expect(refused[step], step).toContain('通过链接指向了项目之外');
});

test('where single texts are links, none of their words come in', async () => {
  const documents = unpack(join(process.env.HOME!, 'Documents'));
  fillWithWords(documents);
  const before = look(documents);
  const folder = unpack(getProjectDir(ID));
  for (const name of TEXTS) {
    rmSync(join(folder, name));
    symlinkSync(join(documents, name), join(folder, name));
  }
  expect((await liveWithIt()).cameIn).toEqual([]);
  expect(look(documents)).toEqual(before);
});

// Opening a pipe to read normally blocks until somebody writes, so a step that did so would run
// into the time limit. Refusals are fine here, except for the final deletion. Windows has no
// mkfifo.
test.skipIf(process.platform === 'win32')('where single texts are pipes, nobody waits for them', async () => {
  const folder = unpack(getProjectDir(ID));
  for (const name of TEXTS) {
    rmSync(join(folder, name));
    execFileSync('mkfifo', [join(folder, name)]);
  }
  const { refused } = await liveWithIt();
  expect(Object.keys(refused)).not.toContain('delete');
});

test('a projects folder that is itself a link is as good as any', async () => {
  const disk = mkdtempSync(join(tmpdir(), 'disk-'));
  // Only the parent is made, since symlinkSync fails where the name is already taken.
  mkdirSync(dirname(getProjectsDir()), { recursive: true });
  symlinkSync(disk, getProjectsDir());
  unpack(getProjectDir(ID));
  // Also the counterpart to the table: with no link inside the project, each step has to succeed,
  // so the refusals above come from the links and not from a broken step.
  expect(await liveWithIt()).toEqual({ refused: {}, cameIn: [] });
  expect(readdirSync(disk)).toEqual([]);
});
