/*
 * Drives the lint, render, cancel and enqueue requests through one test window, and checks the
 * film, the files around it and the progress the window was told. The setup copies the built
 * renderer and starts the handlers and the task queue on one database. Two tests then call
 * playRenderer with a short script, so that arguments and failures show without a film being made.
 * The last three call the argument, id and progress functions directly and need no project.
 */
import {
  cpSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { builtCompositor } from '../../../platform/compositor/test/buildOnce';
import { FfmpegService } from '../../media';
import { openMemoryDatabase } from '../../memory';
import { createProject, getProjectDir } from '../../projects';
import { taskQueueService } from '../../tasks';
import { moveHome, openWindow, playRenderer, rendererFolder } from '../fixtures';
import { registerZeravuraruHandlers } from '../registerZeravuraruHandlers';
import { startCompositions } from '../startCompositions';
import { buildWorkspaceSnapshot } from '../workspace/WorkspaceSnapshot';
import { workspaceFiles } from '../workspace/workspaceFiles';
import { nextIds, withMediaIds } from './assignMediaElementIds';
import { parseProgress } from './ZeravuraruRenderService';
import { buildZeravuraruRenderTaskArgs, validateZeravuraruRenderTaskArgs } from './zeravuraruRenderTaskArgs';

const window = openWindow();
let home: string;

beforeAll(async () => {
  home = moveHome();
  cpSync(builtCompositor(), rendererFolder(), { recursive: true });
  const database = openMemoryDatabase(join(home, 'memory.db'));
  startCompositions(database);
  registerZeravuraruHandlers();
  await taskQueueService.init(database);
});

/**
 * Each call makes a fresh project, so pages and folders spoiled by one test do not reach another.
 * The 9:16 is what makes the film 720 by 1280.
 */
async function makeProject() {
  const { id: projectId } = await createProject({ topic: 'Tea', aspectRatio: '9:16' }, workspaceFiles);
  const film = join(getProjectDir(projectId), 'exports', 'final.mp4');
  return {
    projectId,
    film,
    filesBeside: () => readdirSync(join(film, '..')).filter((name) => !name.startsWith('.')),
  };
}

test("a new project's composition passes its check and becomes a film, over the earlier one only when it is whole", async () => {
  const { projectId, film, filesBeside } = await makeProject();
  // Six pictures a second over six seconds make 36 frames, which keeps a real render short.
  const quick = { projectId, fps: 6, quality: 'draft' };
  expect(await window.ask('zeravuraru:lint', { projectId })).toMatchObject({
    success: true,
    data: { lintState: 'pass', exitCode: 0 },
  });
  window.told.length = 0;
  const rendered = await window.ask('zeravuraru:render', quick);
  expect(rendered).toEqual({ success: true, data: { output: film, duration: 0, size: statSync(film).size } });
  // The answer above has duration 0, so the true six seconds are read from the file itself.
  expect(await new FfmpegService().getVideoInfo(film)).toEqual({
    width: 720,
    height: 1280,
    fps: 6,
    duration: 6,
  });
  // A Set keeps the order in which its values first came, so the comparison below also proves the
  // order of the states.
  const states = new Set(window.told.map(([, progress]) => (progress as { state: string }).state));
  // Lines that arrive together count as the latest one, which may leave nothing of the rendering.
  states.delete('rendering');
  expect([...states]).toEqual(['preparing', 'encoding', 'complete']);

  // Stopped in the midst of the next one.
  const before = readFileSync(film);
  // Otherwise the poll below could find "rendering" from the first render and cancel before the
  // second has begun.
  window.told.length = 0;
  // Not awaited, because the cancel has to arrive while it runs; 60 times 6 makes 360 frames.
  const long = window.ask('zeravuraru:render', { projectId, fps: 60, quality: 'high' });
  await expect.poll(() => JSON.stringify(window.told)).toContain('rendering');
  await window.ask('zeravuraru:cancel', undefined);
  expect(await long).toEqual({ success: false, error: 'The render was cancelled' });
  expect(filesBeside()).toEqual(['final.mp4']);
  expect(readFileSync(film).equals(before)).toBe(true);

  // Pictures in its place, in the background, and a page that cannot be rendered.
  const queued = await window.ask('zeravuraru:enqueueRender', { ...quick, fps: 1, format: 'png-sequence' });
  const taskId = queued.success ? queued.data!.taskId : '';
  await expect.poll(() => taskQueueService.getTaskById(taskId)?.status).toBe('completed');
  expect(taskQueueService.getTaskById(taskId)!.result).toMatchObject({ outputPath: film, paths: [film] });
  // One picture a second over six seconds makes six files; final.mp4 is now a folder that holds
  // them.
  expect(readdirSync(film)).toHaveLength(6);
  // The root has a duration but no width or height, so the renderer exits with code 1 and its
  // output follows in the error.
  writeFileSync(join(getProjectDir(projectId), 'index.html'), '<div id="root" data-duration="1"></div>');
  expect(await window.ask('zeravuraru:render', quick)).toMatchObject({
    success: false,
    error: expect.stringMatching(/^zeravurarus render failed with exit code 1\n.*has no size/s),
  });
  expect(readdirSync(film)).toHaveLength(6);
});

test('a render is started with what was asked for, and its places are checked first', async () => {
  // argv[2] is "render" and argv[3] "--output", so argv[4] is the film's path; the script writes
  // its own arguments there to be read back.
  playRenderer(
    `import fs from 'node:fs'; fs.writeFileSync(process.argv[4], process.argv.slice(2).join(' '))`,
  );
  const { projectId, film } = await makeProject();
  // The other values expected below are the defaults, and the film keeps its name final.mp4 even
  // as webm.
  await window.ask('zeravuraru:render', { projectId, format: 'webm' });
  expect(readFileSync(film, 'utf8')).toBe(
    `render --output ${film} --fps 30 --quality standard --format webm --workers 1`,
  );
  const fails = async (wish: object, error: string) =>
    expect(await window.ask('zeravuraru:render', { projectId, ...wish })).toEqual({ success: false, error });
  await fails({ projectId: 'none' }, 'Project not found: none');

  const elsewhere = join(home, 'elsewhere');
  mkdirSync(elsewhere);
  // A link cannot be made where a file stands. The new link's target does not exist, so a check
  // that followed it would find nothing to refuse.
  rmSync(film);
  symlinkSync(join(elsewhere, 'film.mp4'), film);
  await fails({}, `Refusing to render through symlink output: ${film}`);
  rmSync(join(film, '..'), { recursive: true });
  symlinkSync(elsewhere, join(film, '..'));
  await fails({}, 'exports 通过链接指向了项目之外。请把文件本身放进项目');
  expect(readdirSync(elsewhere)).toEqual([]);
});

test('a linter that dies without a word lets no older page through', async () => {
  playRenderer('process.exit(1)');
  const { projectId } = await makeProject();
  const at = (name: string) => join(getProjectDir(projectId), name);
  const before = readFileSync(at('index.html'), 'utf8');
  const record = JSON.parse(readFileSync(at('project.json'), 'utf8'));
  const variants = [{ id: 'older', compositionPath: 'compositions/older.html' }];
  // Names the older page as a variant, so that a second page stands ready which must not replace
  // index.html when the lint fails.
  writeFileSync(at('project.json'), JSON.stringify({ ...record, variants }));
  mkdirSync(at('compositions'));
  writeFileSync(at('compositions/older.html'), 'older');
  expect(await window.ask('zeravuraru:lint', { projectId })).toMatchObject({
    success: false,
    error: expect.stringContaining('lint failed'),
  });
  expect(readFileSync(at('index.html'), 'utf8')).toBe(before);
});

test('a stored task goes on only with a workspace that was settled when it was ordered', () => {
  const snapshot = buildWorkspaceSnapshot({ scope: 'single', projectId: 'film' }, '/p');
  const args = buildZeravuraruRenderTaskArgs(snapshot, 25, 'draft');
  // The trip through JSON drops undefined fields, as storing does. The fps becomes text, and the
  // result below lacks it: it is left out, not converted to 25.
  const stored = JSON.parse(JSON.stringify({ ...args, fps: '25' }));
  expect(validateZeravuraruRenderTaskArgs(stored)).toEqual({
    ok: true,
    args: { projectId: 'film', quality: 'draft', workspaceSnapshot: snapshot },
  });
  for (const [change, error] of [
    [{ projectId: '' }, 'missing projectId'],
    [{ workspaceSnapshot: undefined }, 'missing frozen workspaceSnapshot'],
    [{ workspaceSnapshot: { ...snapshot, canvasPath: 'x' } }, 'canvasPath must be an absolute path'],
    [{ projectId: 'other' }, 'projectId does not match'],
    [{ episodeId: 'ep-002' }, 'episodeId does not match'],
  ] as const) {
    const read = validateZeravuraruRenderTaskArgs({ ...args, ...change });
    expect(read).toMatchObject({ ok: false, error: expect.stringContaining(error) });
    // Of these rows only the one without a snapshot gets this code; the canvasPath row has a
    // snapshot that is merely invalid.
    const isLegacy = 'code' in read && read.code === 'legacy_zeravuraru_render_task_rejected';
    expect(isLegacy).toBe('workspaceSnapshot' in change && !change.workspaceSnapshot);
  }
});

test('media without an id get the next unused one, wherever the text means an element', () => {
  // The script names zv-audio-4 and an element has zv-video-6, so counting goes on at audio 5 and
  // video 7. Tags in the comment and in the script's string are not elements and stay as they are;
  // the one inside the template counts.
  const page = `<video src=a.mp4></video><!-- <video> --><script>const text = "<audio>"; go("#zv-audio-4")</script>
<template><VIDEO muted></VIDEO></template><video id="zv-video-6"></video><audio></audio>`;
  expect(withMediaIds(page, nextIds(page))).toBe(
    page
      .replace('<video src', '<video id="zv-video-7" src')
      .replace('<VIDEO', '<VIDEO id="zv-video-8"')
      .replace('<audio></', '<audio id="zv-audio-5"></'),
  );
});

// 45 of 180 is a quarter, and 0.4 + 0.4 × 0.25 = 0.5. The second text holds both words, and
// encoding wins because it is tested first.
test.each([
  ['Render frame 45/180\n', 'rendering', 0.5],
  ['Render frame 180/180\nEncode film\n', 'encoding', 0.8],
  ['Prepare the film\n', 'preparing', 0.1],
])('%j', (words, state, progress) => {
  expect(parseProgress(words)).toEqual({ state, progress, message: words.trim() });
});
