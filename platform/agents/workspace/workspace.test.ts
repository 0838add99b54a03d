/*
 * Runs a workspace and its skill tools against real folders in a temporary place: built-in skills,
 * the user's bundles and a project. The tests share these folders and, but for the one with the
 * slow look, one workspace, so their order counts: the first removes the user's folder, and the
 * next ones build on what is left. Skills are reached both through the tools, as an agent does it,
 * and straight through the workspace. The last test needs no files and checks how front matter is
 * read.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import {
  createWorkspace,
  RequestContext,
  skillSearch,
  type ToolContext,
  type ToolMap,
  WORKSPACE_TOOL_IDS,
} from '..';
import { readFrontMatter } from './readSkills';

// With spy the real functions go on working, and a single call of readdir can still be replaced
// further down.
vi.mock('node:fs/promises', { spy: true });

const root = mkdtempSync(join(tmpdir(), 'workspace-'));

function write(path: string, text: string): void {
  mkdirSync(dirname(join(root, path)), { recursive: true });
  writeFileSync(join(root, path), text);
}

const skill = (name: string, description: string, body = '') =>
  `---\nname: ${name}\ndescription: ${description}\n---\n${body}`;
write('builtin/ffmpeg-skill/SKILL.md', skill('ffmpeg-skill', 'Cuts and joins video files'));
write('builtin/ffmpeg-skill/references/actions.md', 'trim, concat');
// The built-in location is a plain folder, read one level deep, so this one must not turn up in
// any search.
write('builtin/ffmpeg-skill/inner/SKILL.md', skill('inner', 'Part of another skill'));
write(
  'builtin/writing/SKILL.md',
  skill('"Deep Writing"', '>\n  Writes long texts,\n  failed drafts included'),
);
// The same id as the built-in one. The user's location comes later in the list, so this one
// replaces it.
write('user/ffmpeg-skill/SKILL.md', skill('ffmpeg-skill', 'The user cuts video differently'));
// Two bundles with a skill of one name, which is also that of a skill of the program.
for (const bundle of ['ads', 'dramas']) {
  // The id is made of the bundle and the last folder, without "deep" between them: "ads/writing"
  // and "dramas/writing".
  write(`user/${bundle}/deep/writing/SKILL.md`, skill('writing', `Hooks for ${bundle}`));
}
// As the usual editor of some systems writes it.
write('project/skills/t/SKILL.md', `\uFEFF${skill('titles', '剪辑标题')}`);
write('secret.txt', 'secret');
// A link within a skill that leads out of it, for the reading and the listing of files below.
symlinkSync(join(root, 'secret.txt'), join(root, 'builtin/writing/link.txt'));

const tool = (id: string) => ({ id, description: '', inputSchema: {}, execute: async () => ({}) });
const search = {
  k1: 1.5,
  b: 0.75,
  minTokenLength: 1,
  // Words of ASCII letters stay whole and any other character is a token of its own, so "标题"
  // becomes two tokens that are both found in "剪辑标题".
  tokenize: (text: string) => text.toLowerCase().match(/\w+|[^\x00-\x7f]/g) ?? [],
};
const workspace = createWorkspace({
  filesystem: async (requestContext) => {
    if (!requestContext.get('projectId')) throw new Error('Missing projectId');
    // The relative location "skills" is joined to this root, which gives project/skills.
    return { root: join(root, 'project'), readable: [] };
  },
  skillLocations: [join(root, 'builtin'), `${root}/user/**/SKILL.md`, 'skills'],
  search,
  fileTools: { read: tool(WORKSPACE_TOOL_IDS.readFile), write: tool(WORKSPACE_TOOL_IDS.writeFile) },
  switchedOff: ['write_file', 'mkdir'],
});

test('an agent finds, loads and reads the skills of the program, the user and its project', async () => {
  await workspace.init();
  // Stays in place for the tests that follow. "ffmpeg" becomes "ffmpeg-skill", and a leading slash
  // is dropped.
  workspace.skills.normalizeId = (id) => (id === 'ffmpeg' ? 'ffmpeg-skill' : id.replace(/^\//, ''));
  const requestContext = new RequestContext([['projectId', 'p']]);
  // The project's root is kept under this very context object. With another one, or before this
  // call, only the shared skills would be found.
  await workspace.open(requestContext);
  const { tools } = await skillSearch({ workspace, limit: 8, minScore: 0 }).prepare({ requestContext });
  const call = (name: string, input: object) =>
    (tools as ToolMap)[name]?.execute(input, { requestContext } as ToolContext);

  const names = async (query: string) =>
    (await call('search_skills', { query })).results.map((hit: { name: string }) => hit.name);
  // One hit and not two, as the user's skill has taken the place of the built-in one.
  expect(await names('VIDEO')).toEqual(['ffmpeg-skill']);
  expect(await names('标题')).toEqual(['titles']);
  expect(await names('nothing of that kind')).toEqual([]);
  expect(await names('part of another')).toEqual([]);

  expect(await call('load_skill', { name: '/ffmpeg-skill' })).toMatchObject({
    success: true,
    content: expect.stringContaining('differently'),
  });
  // Found by its name, without the quotes of the front matter. The link beside the manifest is not
  // listed.
  expect(await call('load_skill', { name: 'Deep Writing' })).toMatchObject({
    success: true,
    files: ['SKILL.md'],
  });
  // The skills of both bundles are named "writing" too and come later, but an id goes before a
  // name. The folded lines have become one.
  expect((await workspace.skills.get('writing'))?.description).toBe(
    'Writes long texts, failed drafts included',
  );
  // Without a context there is no project, and this skill lies in one.
  expect(await workspace.skills.get('titles')).toBeNull();
  const { results } = await call('search_skills', { query: 'hooks' });
  const ids = results.map(({ id }: { id: string }) => id);
  expect(ids.sort()).toEqual(['ads/writing', 'dramas/writing']);
  for (const id of ids) {
    const content = expect.stringContaining(`Hooks for ${id.split('/')[0]}`);
    expect(await call('load_skill', { name: id })).toMatchObject({ content });
  }

  // Out of the folder by steps upwards, by a link and by an absolute path. Each has to come back
  // as an answer, not as a rejection.
  for (const path of ['../../secret.txt', 'link.txt', join(root, 'secret.txt')]) {
    expect(await call('skill_read', { name: 'writing', path }), path).toMatchObject({ success: false });
  }
  // With the user's folder gone the built-in skill of the same id shows again, and only that one
  // has the references.
  rmSync(join(root, 'user'), { recursive: true });
  await workspace.skills.refresh();
  expect(await call('skill_read', { name: 'ffmpeg', path: 'references/actions.md' })).toEqual({
    success: true,
    content: 'trim, concat',
  });
  // One of the user's own by the other name of a built-in skill.
  write('user/mine/SKILL.md', skill('ffmpeg', 'My own way'));
  await workspace.skills.refresh();
  // The name is tried as it was given before normalizeId would turn it into "ffmpeg-skill".
  expect((await workspace.skills.get('ffmpeg'))?.description).toBe('My own way');
});

test('a skill that somebody puts into its folder, or changes there, holds from the next run', async () => {
  const describe = async () => {
    const request = new RequestContext([['projectId', 'p']]);
    // Opening reads the folders again, so nothing here calls refresh itself.
    await workspace.open(request);
    return (await workspace.skills.get('by-hand', request))?.description;
  };
  expect(await describe()).toBeUndefined();
  // The second round writes over the same file, which would fail if a skill once read were kept.
  for (const text of ['Put here', 'Changed here']) {
    write('user/by-hand/SKILL.md', skill('by-hand', text));
    expect(await describe()).toBe(text);
  }
});

test('switched-off file tools are not offered, and a request without a project fails', async () => {
  // "write_file" is matched with the prefix of the tool ids put before it. "mkdir" has no tool
  // here and changes nothing.
  expect(Object.values(workspace.fileTools).map(({ id }) => id)).toEqual([WORKSPACE_TOOL_IDS.readFile]);
  await expect(workspace.open(new RequestContext())).rejects.toThrow('Missing projectId');
});

test('a look at the skills that takes long does not hide those installed meanwhile', async () => {
  const installed = join(root, 'installed');
  const filesystem = async () => ({ root, readable: [] });
  const { skills } = createWorkspace({ filesystem, skillLocations: [installed], search, fileTools: {} });
  let answer = (_names: never[]): void => {};
  // Only the next call is held back, until answer is called. The one location means one call for
  // each refresh, so the early refresh gets it and the later one reads the real folder.
  vi.mocked(readdir).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const early = skills.refresh();
  write('installed/late/SKILL.md', skill('late', 'Installed meanwhile'));
  await skills.refresh();
  // The early look ends last and has seen an empty folder. Its turn, 1, is below the 2 already
  // taken, so its result is dropped.
  answer([]);
  await early;
  expect((await skills.get('late'))?.description).toBe('Installed meanwhile');
});

test.skipIf(process.platform === 'win32')(
  "a project's skill is no way to what lies outside the project, nor does a pipe hold anybody up",
  async () => {
    const own = (name: string) => join(root, 'project/skills', name);
    for (const name of ['key', 'pipe', 'inside']) mkdirSync(own(name), { recursive: true });
    symlinkSync(join(root, 'secret.txt'), join(own('key'), 'SKILL.md'));
    symlinkSync(join(root, 'builtin/writing'), own('folder'));
    // A link that stays within the project is allowed, unlike the two above.
    symlinkSync(join(own('t'), 'SKILL.md'), join(own('inside'), 'SKILL.md'));
    // Opening a pipe for reading waits until somebody writes to it, so a plain read would hang
    // here.
    for (const file of ['pipe/SKILL.md', 't/notes.md']) execFileSync('mkfifo', [own(file)]);
    const requestContext = new RequestContext([['projectId', 'p']]);
    await workspace.open(requestContext);
    const found = await Promise.all(
      ['key', 'folder', 'pipe', 'inside'].map((name) => workspace.skills.get(name, requestContext)),
    );
    // The one that is found bears the name from the file its link leads to.
    expect(found.map((one) => one?.name)).toEqual([undefined, undefined, undefined, 'titles']);
    const { tools } = await skillSearch({ workspace, limit: 8, minScore: 0 }).prepare({ requestContext });
    const notes = (tools as ToolMap).skill_read?.execute({ name: 't', path: 'notes.md' }, {
      requestContext,
    } as ToolContext);
    expect(await notes).toMatchObject({ success: false });
  },
);

// A folding sign, a value that begins on the next line, one that goes on there, and quotes that
// close on another line than they open. A line that is not indented, such as the license, ends the
// value.
test.each([
  ['description: >-\n  Long ones,\n  as formatters write them', 'Long ones, as formatters write them'],
  ['description:\n  Begins below\nlicense: MIT', 'Begins below'],
  ['description: Goes on\n  below\nlicense: MIT', 'Goes on below'],
  ['description: "In quotes,\n  too"', 'In quotes, too'],
])('the front matter %j', (front, description) => {
  expect(readFrontMatter(`---\nname: a\n${front}\n---\n`)?.('description')).toBe(description);
});
