/*
 * Builds the package, unpacks and sets it up as a user's machine would have it, then talks to its
 * server through `McpClient` while a double plays Resolve. The tests share one folder, one server
 * process and one double, whose state carries over from test to test. They cover the package's
 * content, the tools' answers and refusals, and a Resolve that closes or is busy.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { x as extract } from 'tar';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ResolveDouble } from '../../tests/doubles/resolve/ResolveDouble';
import { McpClient } from '../agents';
import { RESOLVE_PACKAGE } from '.';
import { buildResolvePackage } from './build';

/**
 * Receives the archive, its unpacked content, the Python environment and the films that the tests
 * import.
 */
const folder = mkdtempSync(join(tmpdir(), 'resolve-package-'));
const launcher = join(folder, RESOLVE_PACKAGE.launcher);
const resolve = new ResolveDouble();
const client = new McpClient('davinci-resolve', {
  command: process.execPath,
  args: [launcher, 'server'],
  env: { ...resolve.env, DAVINCI_RESOLVE_MCP_INSTALL_ROOT: folder },
  log: () => undefined,
});

// The order matters: `strip` drops the archive's top folder `package`, so the launcher lands at
// the path the client starts, and `setup` must have made `venv` before `server` looks for its
// Python there. `execFileSync` throws if the setup fails, which stops the tests early.
beforeAll(async () => {
  await buildResolvePackage(folder);
  await extract({ file: join(folder, RESOLVE_PACKAGE.archive), cwd: folder, strip: 1 });
  const env = { ...process.env, DAVINCI_RESOLVE_MCP_INSTALL_ROOT: folder };
  execFileSync(process.execPath, [launcher, 'setup', '--clients', 'manual'], { env });
  await client.connect();
});
afterAll(() => client.disconnect());

/**
 * A refusal comes back as its bare text and a success as parsed JSON, so tests can compare either
 * directly.
 */
async function call(tool: string, args: object) {
  const tools = await client.tools();
  const { content, isError } = (await tools[tool]!.execute!(args, {})) as {
    content: { text: string }[];
    isError: boolean;
  };
  return isError ? content[0]!.text : JSON.parse(content[0]!.text);
}

test('the package has all that the studio asks of it, and an environment of its own', () => {
  for (const path of RESOLVE_PACKAGE.requiredPaths) expect(existsSync(join(folder, path)), path).toBe(true);
  expect(existsSync(join(folder, 'venv'))).toBe(true);
});

test('agents find their way: projects, media, pages, and what cannot be done', async () => {
  const film = join(folder, '海港.mov');
  writeFileSync(film, '');
  expect(await call('resolve_control', { action: 'open_page', page: 'color' })).toEqual({ page: 'color' });
  expect(await call('project_manager', { action: 'create_project', name: '雾港' })).toEqual({
    current: '雾港',
  });
  // Creating a project has to save the one that was open, or its changes would be lost.
  expect(resolve.state.saved).toEqual(['Harbour']);
  expect(await call('media_pool', { action: 'import_media', paths: [film] })).toEqual({
    imported: ['海港.mov'],
  });
  expect(await call('media_pool', { action: 'list_media' })).toEqual({
    folders: [],
    media: [{ name: '海港.mov', path: film }],
  });
  expect(await call('project_manager', { action: 'list_projects' })).toEqual({
    current: '雾港',
    projects: ['Harbour', '雾港'],
  });
  // Each refusal must tell the agent what to do differently, so the texts are checked and not just
  // the failure.
  for (const [tool, args, refusal] of [
    ['media_pool', { action: 'delete_media' }, 'Known actions: list_media, import_media'],
    ['media_pool', { action: 'import_media', paths: ['gone.mov'] }, 'Not found'],
    ['project_manager', { action: 'create_project', name: 'Harbour' }, 'already'],
    ['project_manager', { action: 'open_project' }, '"name" is missing'],
  ] as const) {
    expect(await call(tool, args)).toContain(refusal);
  }
});

test('Resolve that was closed is said to be so, is found again, and tells its version while it works', async () => {
  const ask = () => call('resolve_control', { action: 'get_version' });
  resolve.change({ isOpen: false });
  expect(await ask()).toContain('does not answer');
  // The import now takes two seconds. The version is asked for about 300 ms into it and must
  // arrive first, which fails if the server handles one call after the other.
  resolve.change({ isOpen: true, importSeconds: 2 });
  expect(await ask()).toMatchObject({ version: '20.1.0' });

  const order: string[] = [];
  const film = join(folder, 'long.mov');
  writeFileSync(film, '');
  const imported = call('media_pool', { action: 'import_media', paths: [film] }).then(() =>
    order.push('import'),
  );
  // The server has taken it up.
  await new Promise((done) => setTimeout(done, 300));
  await ask().then(() => order.push('version'));
  await imported;
  expect(order).toEqual(['version', 'import']);
});
