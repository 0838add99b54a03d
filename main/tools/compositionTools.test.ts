/*
 * Runs the tools that edit, check, preview and render a film against projects on disk and a copy
 * of the built renderer. An edit goes through an editor tool, and the backend phases then look at
 * what is on disk and in the task queue and prove it. Home, database and renderer are set up once
 * for the whole file, so the tests share them. The last test replaces the renderer's command line
 * and has to stay behind the one that renders.
 */
import { cpSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, test, vi } from 'vitest';
import type { AgentTool } from '../../platform/agents';
import { builtCompositor } from '../../platform/compositor/test/buildOnce';
import { app } from '../../platform/desktop';
import { callTool } from '../../tests/callTool';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { startCompositions, workspaceFiles, ZeravuraruStudioService } from '../compositions';
import { openMemoryDatabase } from '../memory';
import { createProject, getProjectDir } from '../projects';
import { taskQueueService } from '../tasks';
import { createWorkspaceEditFileTool } from './editFileTool';
import { createEditingBackendExecuteTool } from './editingBackendExecuteTool';
import { createPatchZeravuraruTimelineTool } from './patchZeravuraruTimelineTool';
import { previewFilmChange } from './previewFilmChange';
import { isDelegationProof } from './proofs';
import { createWorkspaceWriteFileTool } from './writeFileTool';
import { createZeravuraruEditTool } from './zeravuraruEditTool';
import { createZeravuraruLintTool } from './zeravuraruLintTool';
import { createZeravuraruRenderTool } from './zeravuraruRenderTool';
import { createZeravuraruStudioTool } from './zeravuraruStudioTool';
import { createZeravurarusCliTool } from './zeravurarusCliTool';

/**
 * A folder of its own, because a test further down overwrites a file of the renderer, and the
 * shared build must not be touched.
 */
const build = mkdtempSync(join(tmpdir(), 'build-'));
const renderer = join(build, 'platform/compositor');

beforeAll(async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  const home = useFreshHome();
  // The real method is kept before the spy goes in. Calling app.folder from inside the mock would
  // reach the mock again and never end.
  const folder = app.folder.bind(app);
  vi.spyOn(app, 'folder').mockImplementation((kind) => (kind === 'build' ? build : folder(kind)));
  cpSync(builtCompositor(), renderer, { recursive: true });
  // The task queue and the compositions work on the same database, so a render queued by a tool
  // can be followed through taskQueueService.
  const database = openMemoryDatabase(join(home, 'memory.db'));
  startCompositions(database);
  await taskQueueService.init(database);
});

/**
 * The request context is empty, so the project comes from the input alone.
 */
const edit = (input: object) => callTool(createZeravuraruEditTool(), input, {});

test('an edit goes through its phases, and each proves what was really done', async () => {
  const { id: projectId } = await createProject({ topic: 'Tea', aspectRatio: '1:1' }, workspaceFiles);
  const backend = (phase: string, more: object = {}) =>
    callTool(createEditingBackendExecuteTool(), { projectId, phase, ...more }, {});
  // The same kind is given twice on purpose: the list of applied operations must keep both, in the
  // order of the plan.
  const operations = ['patch-timeline', 'sync-beats', 'patch-timeline'].map((kind) => ({ kind }));
  const plan = { projectId, capabilityNeeds: ['render-video', 'compose-html'], operations };
  // The id returned here ties the later phases to this plan, and each of them is called with it.
  const { backendExecutionId, selection } = await backend('prepare', { plan });
  expect(selection).toMatchObject({ selectedBackendId: 'zeravurarus', fallbackApplied: false });
  const phase = (name: string) => backend(name, { backendExecutionId });

  // Nothing has been edited yet. The phase does not edit by itself, so it succeeds and says that
  // the page is as it was.
  expect(await phase('edit')).toMatchObject({ success: true, message: expect.stringContaining('as it was') });
  const page = readText(projectId, 'index.html');
  // One second in place of six is a real change for the edit phase to find, and it keeps the
  // render further down short.
  const short = page.replaceAll('data-duration="6"', 'data-duration="1"');
  const write = { projectId, action: 'write', filePath: 'index.html', content: short };
  expect(isDelegationProof((await edit(write)).delegationProof)).toBe(true);
  const edited = await phase('edit');
  expect(edited.editResult).toMatchObject({
    modifiedPaths: ['index.html', 'index.html'],
    metadata: { workflowPipeline: 'motion-graphics', operationsApplied: operations.map(({ kind }) => kind) },
  });
  expect(edited.delegationProof).toMatchObject({ kind: 'verified-file-change', backendExecutionId });

  expect(await callTool(createZeravuraruLintTool(), { projectId }, {})).toMatchObject({
    lintState: 'pass',
    canRender: true,
    formattedText: 'ZeravUraru lint (0 errors, 0 warnings)',
    delegationProof: { kind: 'lint-success' },
  });
  // The render phase looks for a finished film and starts none. It names the tool that has to be
  // called first.
  expect(await phase('render')).toMatchObject({
    success: false,
    error: { code: 'output-missing' },
    message: expect.stringContaining('call zeravuraru_render'),
  });
  // At 6 frames a second the shortened page comes to about six frames, which keeps a real render
  // bearable in a test.
  const quick = { projectId, fps: 6, quality: 'draft' };
  const { taskId } = await callTool(createZeravuraruRenderTool(), quick, {});
  // The render tool returns once the task is queued, so collecting straight away finds it
  // unfinished. That refusal leaves the execution open, and the later phases can still use its id.
  expect((await phase('collect')).message).toContain('still being made');
  await expect.poll(() => taskQueueService.getTaskById(taskId!)?.status).toBe('completed');
  expect(await phase('render')).toMatchObject({ renderResult: { outputPaths: ['exports/final.mp4'] } });
  const { outputs, delegationProof } = await phase('collect');
  expect(outputs).toMatchObject({ exportPaths: ['exports/final.mp4'], transcriptPaths: [] });
  expect(delegationProof?.kind).toBe('render-success');
  // A successful collect closes the execution, so the same id is unknown the second time.
  expect((await phase('collect')).message).toBe(`Backend execution not found: ${backendExecutionId}`);
});

test('of two editors at one page, neither undoes what the other has done', async () => {
  await makeProject({ id: 'shared' });
  putFile('shared', 'index.html', 'old');
  // The last argument names the agent. What has been read is remembered for each agent, so one
  // agent's read does not count for another.
  const as = (agentId: string, more: object) =>
    callTool(
      createZeravuraruEditTool(),
      { projectId: 'shared', filePath: 'index.html', ...more },
      {},
      agentId,
    );
  const read = { action: 'read' };
  const write = (content: string) => ({ action: 'write', content });
  await as('one', read);
  await as('other', read);
  expect(await as('one', write('one'))).toMatchObject({ success: true });
  // This agent has read the page, but 'one' has written it since. Without the refusal, that change
  // would be lost unseen.
  expect(await as('other', write('other'))).toMatchObject({
    success: false,
    message: expect.stringContaining('重新读取'),
  });
  expect((await as('other', read)).content).toBe('one');
  expect(await as('other', write('one, other'))).toMatchObject({ success: true });
  // Who changes a few letters knows the page as well as who wrote all of it.
  const letters = { relativePath: 'index.html', oldString: 'one', newString: 'both' };
  const run = { projectId: 'shared' };
  // The page becomes 'both, other'. The edit goes through a different tool, and yet the full write
  // that follows needs no new read, so both tools share one memory of what was seen.
  expect(await callTool(createWorkspaceEditFileTool(), letters, run, 'other')).toMatchObject({
    success: true,
  });
  expect(await as('other', write('done'))).toMatchObject({ success: true });
});

test('before a film is changed, the user learns what becomes of it', async () => {
  await makeProject({ id: 'series' }, 2);
  // Captions start two seconds apart, at 0, 2 and 4. The style element inside each clip must not
  // turn up among its words.
  const page = (seconds: number, ...captions: string[]) =>
    `<div data-composition-id="a" data-start="0" data-duration="${seconds}">${captions
      .map((words, at) => `<p class="clip" data-start="${at * 2}"><style>p{}</style><b>${words}</b></p>`)
      .join('')}</div>`;
  const path = 'episodes/ep-002/index.html';
  putFile('series', path, page(6, 'Sea', 'Fog', 'Rain'));
  const where = { projectId: 'series', episodeId: 'ep-002' };
  const write = { action: 'write', filePath: 'index.html', content: page(4, 'Sea', 'Snow') };
  // Sea is the same in both and is left out. Fog at 2 becomes Snow, and Rain at 4 has no after
  // because the new page has no clip there.
  expect(await previewFilmChange(where, { toolName: 'zeravuraru_edit', args: write })).toEqual({
    before: 6,
    after: 4,
    captions: [
      { at: 2, before: 'Fog', after: 'Snow' },
      { at: 4, before: 'Rain' },
    ],
  });
  const letters = { relativePath: path, oldString: 'Fog', newString: 'Mist' };
  // Fog is still there to be replaced, so the preview before this one has not written its page.
  expect(await previewFilmChange(where, { toolName: 'workspace_edit_file', args: letters })).toMatchObject({
    captions: [{ at: 2, before: 'Fog', after: 'Mist' }],
  });
  const patches = [{ target: 'root', dataDuration: 5 }];
  expect(
    await previewFilmChange(where, { toolName: 'patch_zeravuraru_timeline', args: { patches } }),
  ).toEqual({
    before: 6,
    after: 5,
    captions: [],
  });
  // Another file of the same tool does not touch the film, so there is nothing to tell the user.
  expect(
    await previewFilmChange(where, {
      toolName: 'zeravuraru_edit',
      args: { ...write, filePath: 'design.md' },
    }),
  ).toBeUndefined();

  const asks = (tool: AgentTool, relativePath: string) =>
    (tool.requireApproval as (input: object) => boolean)({ relativePath });
  for (const tool of [createWorkspaceEditFileTool(), createWorkspaceWriteFileTool()]) {
    // The last name leads to index.html by way of backslashes, a step up, capitals and a trailing
    // dot. Asking for approval must go by where a path leads and not by how it is spelled.
    expect(['index.html', path, 'a\\..\\Index.HTML/.'].every((name) => asks(tool, name))).toBe(true);
    expect(asks(tool, 'topic.md')).toBe(false);
  }
});

test('the files of an episode are listed, read and written, and nothing else', async () => {
  // The calls below name no episode unless they say so, and they land in the active one, ep-002.
  await makeProject({ id: 'series', activeEpisodeId: 'ep-002' }, 2);
  const at = (path: string) => `episodes/ep-002/${path}`;
  for (const path of ['index.html', 'b.css', 'A.md', '.zeravurarus/x', 'node_modules/a.js', 'canvas.json']) {
    putFile('series', at(path), path);
  }
  // The link is listed by name and its contents are not. Reading through it is refused below,
  // because the path it leads to lies outside the project.
  symlinkSync('/etc', join(getProjectDir('series'), at('out')));
  putFile('series', at('a.mp4'));
  const call = (more: object) => edit({ projectId: 'series', ...more });
  expect((await call({ action: 'list' })).files).toEqual([
    'A.md',
    'a.mp4',
    'b.css',
    'canvas.json',
    'index.html',
    'out',
  ]);
  expect((await call({ action: 'read', filePath: 'A.md' })).content).toBe('A.md');
  const create = { action: 'create', content: 'new' };
  expect(await call({ ...create, filePath: 'notes/a.md' })).toMatchObject({
    message: '已创建 notes/a.md',
    delegationProof: { operation: 'create' },
  });
  // Creating over an existing file is allowed, and the proof then calls it an edit. Sending the
  // same content once more succeeds without a proof, since nothing has changed.
  expect(await call({ ...create, filePath: 'A.md' })).toMatchObject({
    delegationProof: { operation: 'edit' },
  });
  expect(await call({ ...create, filePath: 'A.md' })).toEqual({ success: true, message: '已创建 A.md' });

  // Capitals do not help here: B.HTML is still a page other than index.html, and Canvas.json still
  // counts as canvas.json. The exact comparison below also shows that a refusal carries no proof.
  for (const [input, message] of [
    [{ ...create, filePath: 'pages/B.HTML' }, '只允许编辑 canonical index.html；legacy 子 HTML 已废弃。'],
    [{ ...create, filePath: '../ep-001/a.md' }, '操作失败: Path escapes project directory'],
    [{ action: 'read', filePath: 'out/hostname' }, '操作失败: Path escapes project directory'],
    [{ action: 'read', filePath: 'a.mp4' }, '操作失败: a.mp4 是二进制文件'],
    [{ ...create, filePath: 'Canvas.json' }, '操作失败: canvas.json 必须使用'],
    [{ action: 'write', filePath: 'a.md' }, 'write 操作需要指定 filePath 和 content'],
    [{ action: 'read' }, 'read 操作需要指定 filePath'],
    [{ projectId: 'gone', action: 'list' }, '项目不存在: gone'],
    // The film of another episode must not be changed in its place.
    [{ ...create, filePath: 'a.md', episodeId: 'ep-009' }, '操作失败: invalidEpisodeRoute'],
  ] as const) {
    expect(await call(input)).toEqual({ success: false, message: expect.stringContaining(message) });
  }

  // Unlike the edit tool, which puts the failure into its answer, lint throws for an episode that
  // does not exist.
  const lint = callTool(createZeravuraruLintTool(), { projectId: 'series', episodeId: 'ep-009' }, {});
  await expect(lint).rejects.toThrow('invalidEpisodeRoute');
  // Opening is mocked, so no server starts and the port is simply the one given here.
  const open = vi.spyOn(ZeravuraruStudioService, 'open').mockResolvedValue({ port: 3105 } as never);
  const studio = (run: object) =>
    callTool(createZeravuraruStudioTool(), { projectId: 'series' }, run as Record<string, unknown>);
  // The request names ep-001 while the project's active episode is ep-002. The request wins, as
  // the folder checked at the end of the test shows.
  expect(await studio({ projectId: 'series', episodeId: 'ep-001' })).toEqual({
    success: true,
    port: 3105,
    message: 'Zeravuraru Studio 已在端口 3105 打开',
  });
  putFile('series', 'episodes/ep-001/index.html', '<div data-composition-id="film" data-duration="6"></div>');
  // A model may fill in what it means to leave out.
  const patch = { projectId: 'series', episodeId: '', patches: [{ target: 'root', dataDuration: 2 }] };
  const run = { projectId: 'series', episodeId: 'ep-001' };
  // The empty episodeId counts as left out, so the patch goes to the episode of the request.
  expect(await callTool(createPatchZeravuraruTimelineTool(), patch, run)).toMatchObject({
    success: true,
    episodeId: 'ep-001',
  });
  // A run for one episode may not change the film of another. Listing the files of ep-002 in the
  // same run is still allowed, as it changes nothing.
  const other = { ...patch, episodeId: 'ep-002' };
  expect(await callTool(createPatchZeravuraruTimelineTool(), other, run)).toMatchObject({
    success: false,
    message: expect.stringContaining('不能改 ep-002'),
  });
  expect(
    await callTool(
      createZeravuraruEditTool(),
      { projectId: 'series', episodeId: 'ep-002', action: 'list' },
      run,
    ),
  ).toMatchObject({
    success: true,
  });
  const folder = join(getProjectDir('series'), 'episodes/ep-001');
  expect(open).toHaveBeenCalledWith(folder, 'series::ep-001', '16:9');
});

test('a command of the renderer runs in the project and keeps to its files', async () => {
  // Stands in for the real command line: it prints its arguments joined by commas and ends with 0
  // for info and 1 for anything else. Output therefore proves that it was started.
  const script =
    'console.log(process.argv.slice(2).join()); process.exit(process.argv[2] === "info" ? 0 : 1)';
  writeFileSync(join(renderer, 'dist/cli.js'), script);
  await makeProject({ id: 'p1' });
  const run = (...args: string[]) => callTool(createZeravurarusCliTool(), { projectId: 'p1', args }, {});
  expect(await run('info', '--json')).toEqual({
    success: true,
    exitCode: 0,
    stdout: 'info,--json\n',
    stderr: '',
  });
  expect(await run('transcribe', 'a.mp4')).toMatchObject({
    success: false,
    exitCode: 1,
    stdout: 'transcribe,a.mp4\n',
  });
  // The paths hide in different places: a plain argument, the value behind an equals sign, a
  // protected file in other capitals, and a name after -- that looks like an option but climbs out
  // to p2.
  for (const args of [
    ['transcribe', '/etc/a.mp4'],
    ['transcribe', 'a.mp4', '--output=../p2/a.json'],
    ['transcribe', 'a.mp4', '--output', 'Project.json'],
    ['transcribe', '--', '-/../../p2/a.mp4'],
  ]) {
    // The script prints whatever it gets, so an empty stdout means that the command was refused
    // before it started.
    expect(await run(...args)).toMatchObject({ success: false, stdout: '' });
  }
});
