import { createHash } from 'node:crypto';
import { chmodSync, statSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { callTool } from '../../tests/callTool';
import { makeProject, putFile, readText, useFreshHome } from '../../tests/projects';
import { getProjectDir } from '../projects';
import {
  createWorkspaceEditFileTool,
  createWorkspaceFileStatTool,
  createWorkspaceGrepTool,
  createWorkspaceListFilesTool,
  createWorkspaceMkdirTool,
  createWorkspaceReadFileTool,
  createWorkspaceWriteFileTool,
} from '.';

const read = (relativePath: string, more = {}) =>
  callTool(createWorkspaceReadFileTool(), { relativePath, ...more });
const write = (relativePath: string, content = 'new') =>
  callTool(createWorkspaceWriteFileTool(), { relativePath, content });
const edit = (relativePath: string, oldString: string, newString: string, more = {}) =>
  callTool(createWorkspaceEditFileTool(), { relativePath, oldString, newString, ...more });
const grep = (pattern: string, more = {}) => callTool(createWorkspaceGrepTool(), { pattern, ...more });

beforeEach(async () => {
  useFreshHome();
  await makeProject({ autoApprove: false, tvcTone: 'warm' }, 2);
});

afterEach(() => vi.unstubAllEnvs());

test('a text is read with its hash, cut to what was asked for', async () => {
  putFile('p1', 'research.md', 'abc\ndefgh');
  expect(await read('step-2-research.md', { maxChars: 5, showLineNumbers: true })).toEqual({
    success: true,
    content: '1: abc\n2: d\n3: \n4: ... [truncated 4 chars]',
    lines: 4,
    sha256: createHash('sha256').update('abc\ndefgh').digest('hex'),
    nextOffset: 5,
    message: '已读取 research.md (4 行, 已截断)',
  });
});

test('a canvas is read without what its tools have added', async () => {
  const nodes = [{ id: 'a', type: 'aiText', data: { prompt: 'Tea' }, style: { width: 260 } }];
  const edges = [{ id: 'e', source: 'a', target: 'a', markerEnd: { type: 'arrowclosed' } }];
  putFile('p1', 'canvas.json', JSON.stringify({ nodes, edges, viewport: { x: 1 } }, null, 2));
  expect((await read('canvas.json')).content).toBe(
    '{"nodes":[{"id":"a","type":"aiText","data":{"prompt":"Tea"}}],"edges":[{"id":"e","source":"a","target":"a"}]}',
  );
  putFile('p1', 'canvas.json', '{"nodes": [\n');
  expect((await read('canvas.json')).content).toBe('{"nodes": [\n');
});

test('a novel is read page by page', async () => {
  putFile('p1', 'novel.txt', '第一章第二章终');
  const page = (offsetChars: number) => read('novel.txt', { maxChars: 3, offsetChars });
  expect(await page(3)).toMatchObject({ content: expect.stringMatching(/^第二章\n/), nextOffset: 6 });
  expect(await page(6)).toMatchObject({ content: '终', nextOffset: null });
});

test('a text of an older program is read in its letters, by the checksum of its bytes', async () => {
  const bytes = Buffer.from([0xb5, 0xc6, 0xcb, 0xfe]);
  putFile('p1', 'novel.txt', bytes);
  expect(await read('novel.txt')).toMatchObject({
    content: '灯塔',
    sha256: createHash('sha256').update(bytes).digest('hex'),
  });
  putFile('p1', 'novel.txt', Buffer.from('\uFEFF灯塔', 'utf16le'));
  expect((await read('novel.txt')).content).toBe('灯塔');
});

test.each([
  ['data.dat', 'x\0y', 'data.dat 是二进制文件'],
  ['FILM.PNG', 'x', '是二进制文件（.png，1 bytes）。请改用 workspace_file_stat'],
  ['long.md', 'x'.repeat(600_000), '体积过大（600000 bytes，限制 524288 bytes）'],
  ['../p2/a.md', undefined, 'Path traversal detected'],
  ['gone.md', undefined, 'ENOENT'],
])('%s is not read', async (path, content, reason) => {
  if (content) putFile('p1', path, content);
  const { success, message } = await read(path);
  expect([success, message]).toEqual([false, expect.stringContaining(reason)]);
  expect(message).toMatch(/^读取失败: /);
});

test('a card written anew keeps the pictures and the voice that came since it was read', async () => {
  const made = { anchorStatus: 'ready', anchorImageUrl: 'asset://p1/anchors/a.jpg' };
  const voice = { voiceStatus: 'ready', referenceAudioUrl: 'asset://p1/audio/a.mp3' };
  const json = (path: string) => JSON.parse(readText('p1', path));
  putFile('p1', 'characters/char-a.json', JSON.stringify({ id: 'char-a', ...made, ...voice }));
  const asRead = { id: 'char-a', anchorStatus: 'generating', voiceStatus: 'missing' };
  await write('characters/char-a.json', JSON.stringify({ ...asRead, fixedTraits: ['scar'] }));
  expect(json('characters/char-a.json')).toEqual({ id: 'char-a', ...made, ...voice, fixedTraits: ['scar'] });
  const chosen = { ...asRead, anchorStatus: 'ready', anchorImageUrl: 'asset://p1/images/own.png' };
  await write('characters/char-a.json', JSON.stringify(chosen));
  expect(json('characters/char-a.json')).toMatchObject({ anchorImageUrl: chosen.anchorImageUrl });

  const place = { id: 'loc-a', timeVariants: [{ id: 'day', label: 'day', ...made }] };
  putFile('p1', 'locations/loc-a.json', JSON.stringify(place));
  await write('locations/loc-a.json', JSON.stringify({ id: 'loc-a', timeVariants: ['day', 'night'] }));
  expect(json('locations/loc-a.json').timeVariants).toMatchObject([made, { anchorStatus: 'missing' }]);
});

test('whom an agent gives a new name keeps the old one', async () => {
  const card = { id: 'char-a', name: '阿默' };
  putFile('p1', 'characters/char-a.json', JSON.stringify(card));
  await edit('characters/char-a.json', '阿默', '阿礁');
  await write('characters/char-a.json', JSON.stringify({ ...card, name: '小礁' }));
  expect(JSON.parse(readText('p1', 'characters/char-a.json'))).toEqual({
    ...card,
    name: '小礁',
    formerNames: ['阿默', '阿礁'],
  });
});

test('a text that somebody has written is replaced only by who has read it as it stands', async () => {
  const own = '# 设定\n\n我的笔记';
  putFile('p1', 'series-bible.md', own);
  putFile('p1', 'topic.md', '# 主题\n');
  expect(await write('topic.md', '# 主题\n\n方案')).toMatchObject({ success: true });
  // What an agent has written itself, it knows.
  expect(await write('topic.md', '# 主题\n\n更好的方案')).toMatchObject({ success: true });
  putFile('p1', 'topic.md', '# 主题\n\n用户改过');
  expect((await write('topic.md')).message).toContain('用户改过');

  expect(await write('series-bible.md')).toMatchObject({
    success: false,
    message: expect.stringContaining(own),
  });
  expect(readText('p1', 'series-bible.md')).toBe(own);
  expect(await write('series-bible.md')).toMatchObject({ success: true });

  putFile('p1', 'series-bible.md', `${own}${'。'.repeat(9_000)}`);
  for (const _ of [1, 2]) expect((await write('series-bible.md')).message).toContain('offsetChars 8000');
  await read('series-bible.md', { maxChars: 500 });
  expect((await write('series-bible.md')).success).toBe(false);
  await read('series-bible.md', { offsetChars: 8_000 });
  expect((await write('series-bible.md')).success).toBe(true);
});

test('without a project in the run nothing is touched', async () => {
  const answer = await callTool(createWorkspaceMkdirTool(), { relativePath: 'a' }, {});
  expect(answer).toEqual({ success: false, message: '创建目录失败: 缺少项目上下文' });
});

test.each([
  ['episodes/ep-001/canvas.json', 'write_canvas_json'],
  ['notes\\Canvas.JSON', '没有这个工具时，委派 assetGraphBuilder'],
  ['step-3-script.md', 'commit_plan_artifact 提交，禁止 workspace write_file。'],
  ['visual-spec.json', 'patch_visual_spec，禁止 write_file。'],
  ['vudezi-brief.json', 'patch_vudezi_brief'],
  ['notes/project.json', '系统维护'],
  ['Project.json', '系统维护'],
  ['link.txt', 'write_canvas_json'],
  ['storyboard.md/notes.txt', 'commit_plan_artifact'],
  ['canvas.json. ', 'write_canvas_json'],
])('%s belongs to other tools', async (path, owner) => {
  putFile('p1', 'canvas.json', 'old');
  symlinkSync(join(getProjectDir('p1'), 'canvas.json'), join(getProjectDir('p1'), 'link.txt'));
  expect(await write(path)).toEqual({ success: false, message: expect.stringContaining(owner) });
  expect((await edit(path, 'old', 'new')).success).toBe(false);
  expect(readText('p1', 'canvas.json')).toBe('old');
});

test('a file with the name of a folder would keep everything out of it', async () => {
  for (const path of ['clips/', 'clips\\', 'clips/ ']) {
    expect(await write(path)).toEqual({ success: false, message: expect.stringContaining('mkdir') });
  }
  expect(await write('clips/a.txt')).toMatchObject({ success: true });
});

test.each([
  ['"tvcTone": "warm"', '"tvcTone": "cold", "publishPlatform": ["douyin"]', true],
  ['"title": "', '"logline": "Tea", "title": "', true],
  ['"tvcTone": "warm"', '"tvcTone": { "a": 1 }', false],
  ['"autoApprove": false', '"autoApprove": true', false],
  ['"autoApprove": false', '"autoApprove": false, "chatModel": "x"', false],
  ['"ep-002"', '"ep-003"', false],
  ['"episodes"', '"tvcEpisodes"', false],
])('agents may fill in the brief of a project, not its rules: %s → %s', async (before, after, allowed) => {
  const record = readText('p1', 'project.json');
  expect((await edit('project.json', before, after)).success).toBe(allowed);
  const changed = record.replace(before, after);
  expect(readText('p1', 'project.json')).toBe(allowed ? changed : record);
  expect((await write('project.json', changed)).success).toBe(allowed);
});

test('edits replace literally, once or everywhere, and keep a script a script', async () => {
  const script = putFile('p1', 'src/run.sh', 'a b a b a');
  chmodSync(script, 0o755);
  expect(await edit('src/run.sh', 'a', '$&')).toMatchObject({ success: true, replacements: 1 });
  expect(readText('p1', 'src/run.sh')).toBe('$& b a b a');
  expect(await edit('src/run.sh', 'a', 'c', { replaceAll: true })).toMatchObject({ replacements: 2 });
  expect(readText('p1', 'src/run.sh')).toBe('$& b c b c');
  expect(statSync(script).mode & 0o777).toBe(0o755);
  for (const missing of ['zz', '']) {
    expect((await edit('src/run.sh', missing, 'x')).message).toMatch(/^未找到匹配的文本/);
  }
  putFile('p1', 'windows.txt', 'a\r\nb\r\n');
  expect(await edit('windows.txt', 'a\nb', 'c\nd')).toMatchObject({ success: true });
  expect(readText('p1', 'windows.txt')).toBe('c\r\nd\r\n');
  putFile('p1', 'old.txt', new Uint8Array([0xc4, 0xe3, 0x61])); // GB18030
  expect((await edit('old.txt', 'a', 'b')).message).toContain('不是 UTF-8 文本');
});

test('edits of one file at the same moment all arrive', async () => {
  putFile('p1', 'list.txt', 'a b c');
  await Promise.all(['a', 'b', 'c'].map((letter) => edit('list.txt', letter, letter.toUpperCase())));
  expect(readText('p1', 'list.txt')).toBe('A B C');
});

test('a new file says its size; a deleted project does not come back', async () => {
  expect(await write('src/deep/你.txt', '你')).toEqual({
    success: true,
    filePath: 'src/deep/你.txt',
    bytesWritten: 3,
    message: '已写入 src/deep/你.txt (0.0KB)',
  });
  const gone = await callTool(
    createWorkspaceWriteFileTool(),
    { relativePath: 'a', content: '' },
    { projectId: 'p2' },
  );
  expect(gone.message).toMatch(/^写入失败: /);
});

test('folders are listed to a depth, files looked at', async () => {
  putFile('p1', 'src/a/b/c.txt', '1');
  const list = (maxDepth?: number) =>
    callTool(createWorkspaceListFilesTool(), { relativePath: 'src', maxDepth });
  expect((await list(0)).tree).toBe('a/');
  expect((await list()).tree).toBe('a/\n\tb/\n\t\tc.txt');
  const gone = await callTool(createWorkspaceListFilesTool(), { relativePath: 'gone' });
  expect(gone.message).toMatch(/^列出文件失败: ENOENT/);
  const stat = await callTool(createWorkspaceFileStatTool(), { relativePath: 'src' });
  expect(stat).toMatchObject({ isFile: false, isDirectory: true });
  expect(stat.message).toMatch(/^src — 目录, /);
});

test.each([
  ['the system searches', process.env.PATH],
  ['it has no program for that', ''],
])('a search finds texts however file and line are written: %s', async (_, searchPath) => {
  vi.stubEnv('PATH', searchPath);
  putFile('p1', 'a:3:b/notes.md', 'x\n  00:01:05 -tea\n');
  putFile('p1', 'film.bin', new Uint8Array([0, 45, 116, 101, 97]));
  putFile('p1', 'a.ts', 'tea');
  expect(await grep('-tea')).toEqual({
    success: true,
    matches: [{ file: 'a:3:b/notes.md', line: 2, content: '00:01:05 -tea' }],
    totalMatches: 1,
    message: '找到 1 个匹配项',
  });
  expect((await grep('t.a$', { useRegex: true, include: '**/*.ts' })).matches).toMatchObject([
    { file: 'a.ts' },
  ]);
  putFile('p1', 'episodes/ep-001/plan.md', 'tea');
  putFile('p1', 'episodes/ep-002/plan.md', 'tea');
  for (const [include, files] of [
    ['plan.md', ['episodes/ep-001/plan.md', 'episodes/ep-002/plan.md']],
    ['./episodes/ep-002/plan.md', ['episodes/ep-002/plan.md']],
    ['episodes\\ep-002\\', ['episodes/ep-002/plan.md']],
    ['ep-002/*.{md,txt}', ['episodes/ep-002/plan.md']],
    ['episodes/ep-003/*.md', []],
  ] as const) {
    const { matches = [] } = await grep('tea', { include });
    expect(matches.map(({ file }: { file: string }) => file).sort(), include).toEqual(files);
  }
  expect((await grep('tea', { include: '../*.md' })).message).toMatch(/^搜索失败: /);
  expect((await grep('x9|t.a$', { useRegex: true })).totalMatches).toBeGreaterThan(0);
  expect((await grep('tea', { maxResults: 1 })).totalMatches).toBe(1);
  expect(await grep('t.a')).toMatchObject({ success: true, totalMatches: 0, message: '未找到匹配内容' });
  expect((await grep('[', { useRegex: true })).message).toMatch(/^搜索失败: /);
  // More than anybody reads.
  for (const name of ['b1', 'b2']) putFile('p1', `${name}.json`, `{"sea":"${'x'.repeat(1_500_000)}"}`);
  expect((await grep('sea')).matches[0]).toMatchObject({ line: 1 });
});
