/*
 * Tests the tool server of DaVinci Resolve, from the pure rules up to a package that is installed,
 * started and connected to a double of Resolve. The early tests feed tables to the status and
 * version rules; the later ones work with a service and managers made anew before each test.
 * Statuses pushed by the manager gather in `told`, which is how a test sees changes it did not ask
 * for. The shipped package is built once for all.
 */
import {
  chmodSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { ResolveMcpStatus } from '../../../bridge';
import { RESOLVE_PACKAGE } from '../../../platform/resolve';
import { buildResolvePackage } from '../../../platform/resolve/build';
import { ResolveDouble } from '../../../tests/doubles/resolve/ResolveDouble';
import { getSettings } from '../../settings';
import { getMcpAgentTools } from '../listMcpAgentTools';
import { McpServerManager } from '../McpServerManager';
import { deriveResolveMcpStatus } from './deriveResolveMcpStatus';
import { findBootstrapPython, isSupportedVersion, listPythons } from './findPython';
import { ResolveMcpManager } from './ResolveMcpManager';
import { ResolveMcpSetupService } from './ResolveMcpSetupService';

const packageFolder = mkdtempSync(join(tmpdir(), 'resolve-shipped-'));
const quiet = () => undefined;
let resolve: ResolveDouble;
let servers: McpServerManager;
let setup: ResolveMcpSetupService;
let manager: ResolveMcpManager;
let told: ResolveMcpStatus[];

beforeAll(() => buildResolvePackage(packageFolder));
beforeEach(() => {
  resolve = new ResolveDouble();
  vi.stubEnv('HOME', mkdtempSync(join(tmpdir(), 'resolve-home-')));
  vi.stubEnv('RESOLVE_SCRIPT_API', resolve.env.RESOLVE_SCRIPT_API);
  servers = new McpServerManager();
  setup = new ResolveMcpSetupService(packageFolder);
  told = [];
  manager = new ResolveMcpManager(setup, servers, (status) => told.push(status));
});
afterEach(async () => {
  await manager.shutdown();
  vi.unstubAllEnvs();
});

async function install() {
  await setup.acceptConsent();
  return setup.install(quiet);
}

const facts = { consentAccepted: true, installRoot: '/r', launcherPresent: true, isSetUp: true };
const unknown = { ...facts, pythonPath: 'python3', packageIntegrity: 'unknown' } as const;
// Each row gives the facts, the reason of an earlier failure if there is one, and the expected
// reading as "state reason: actions". In "Python found again" the path python3 makes the old
// python_missing outdated, so the row ends at configured.
test.each([
  ['no consent', { ...unknown, consentAccepted: false }, undefined, 'not_installed: acceptConsent'],
  ['nothing installed', { ...unknown, launcherPresent: false }, undefined, 'not_installed: install'],
  [
    'neither package nor Python',
    { ...unknown, launcherPresent: false, pythonPath: undefined },
    undefined,
    'not_installed python_missing: acceptConsent recheck',
  ],
  ['Python gone', { ...unknown, pythonPath: undefined }, undefined, 'error python_missing: recheck diagnose'],
  ['Python found again', unknown, 'python_missing', 'configured: start diagnose repair'],
  ['Resolve closed', unknown, 'resolve_unavailable', 'error resolve_unavailable: recheck diagnose'],
  [
    'a damaged archive',
    { ...unknown, packageIntegrity: 'invalid' },
    undefined,
    'error package_integrity_failed: diagnose repair',
  ],
  [
    'a set-up that failed',
    { ...unknown, isSetUp: false },
    'setup_failed',
    'error setup_failed: repair diagnose',
  ],
  ['a set-up that succeeded since', unknown, 'setup_failed', 'configured: start diagnose repair'],
] as const)('%s reads as what it is', (_, found, reason, expected) => {
  const failure = reason && { reason, message: 'why' };
  const status = deriveResolveMcpStatus(found, { installing: false, mode: 'stopped', failure }, false);
  const { state, availableActions } = status;
  expect(`${[state, status.reason].filter(Boolean).join(' ')}: ${availableActions.join(' ')}`).toBe(expected);
});

// Minor versions compare as numbers: 14 passes and 9 fails against 10, where a comparison as text
// would rank 9 higher. The last sentence has no version after the word, so nothing matches.
test.each([
  ['Python 3.9.18', false],
  ['\nPython 3.14.1', true],
  ['python 2.7', false],
  ['Python was not found; run without arguments to install', false],
])('an interpreter that says %j', (output, supported) => {
  expect(isSupportedVersion(output)).toBe(supported);
});

test('interpreters are looked for where each system has them', () => {
  const given = { DAVINCI_RESOLVE_MCP_PYTHON: ' /own/python ' };
  expect(listPythons(given, 'darwin').slice(0, 2)).toEqual(['/own/python', '/opt/homebrew/bin/python3.12']);
  expect(listPythons({}, 'win32').slice(-3)).toEqual(['python3', 'python', 'py']);
});

// A script in the place of an interpreter is none to Windows.
test.skipIf(process.platform === 'win32')('those who ask at the same time share one search', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'resolve-python-'));
  const python = join(folder, 'python');
  // Each run leaves one line in `asked`, and the pause keeps the first run open while the other
  // three callers arrive.
  writeFileSync(python, `#!/bin/sh\necho asked >> '${folder}/asked'\nsleep 0.2\necho Python 3.12.1\n`);
  chmodSync(python, 0o755);
  vi.stubEnv('DAVINCI_RESOLVE_MCP_PYTHON', python);
  const countAsked = () => readFileSync(join(folder, 'asked'), 'utf8').trim().split('\n').length;
  const found = await Promise.all([1, 2, 3, 4].map(() => findBootstrapPython()));
  expect([...new Set(found), countAsked()]).toEqual([python, 1]);
  // A finished search is not kept, so this later call runs the script again and the count goes
  // from 1 to 2.
  await findBootstrapPython();
  expect(countAsked()).toBe(2);
});

test('a package that is damaged, or not agreed to, changes nothing on the machine', async () => {
  await expect(setup.install(quiet)).rejects.toThrow('consent is required');
  const damaged = mkdtempSync(join(tmpdir(), 'resolve-damaged-'));
  await buildResolvePackage(damaged);
  writeFileSync(join(damaged, RESOLVE_PACKAGE.archive), 'something else');
  setup = new ResolveMcpSetupService(damaged);
  expect(await install()).toMatchObject({
    state: 'error',
    reason: 'package_integrity_failed',
    lastError: expect.stringContaining('Reinstall'),
  });
  // Verification comes before unpacking, so the folder was never made.
  expect(existsSync(setup.installRoot)).toBe(false);
});

test('a set-up that was cut short or failed is made good by a repair', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'resolve-python-'));
  const python = join(folder, 'python');
  // The script passes for Python 3.12.1 when asked for its version, and does `work` on other
  // calls, such as the package's set-up.
  const script = (work: string) =>
    writeFileSync(python, `#!/bin/sh\n[ "$1" = --version ] && echo Python 3.12.1 && exit\n${work}\n`);
  // With exec, sleep takes the place of the shell, so ending that one process ends the work.
  script('exec sleep 60');
  chmodSync(python, 0o755);
  vi.stubEnv('DAVINCI_RESOLVE_MCP_PYTHON', python);

  const phases: string[] = [];
  await setup.acceptConsent();
  const installed = setup.install(({ phase, message }) => {
    phases.push(phase);
    // The message goes out just before the set-up is started. The 200 ms let it get going, so that
    // the cancel meets running work.
    if (message.startsWith('Running')) setTimeout(() => setup.cancelInstall(), 200);
  });
  // The install first waits for the consent check, and only then marks itself as under way.
  // Waiting for this phase makes sure that the second call finds the mark.
  await vi.waitFor(() => expect(phases).toContain('installing'));
  await expect(setup.install(quiet)).rejects.toThrow('already in progress');
  expect(await installed).toMatchObject({ reason: 'cancelled', availableActions: ['repair', 'diagnose'] });
  // No fact on disk disproves a cancellation, so a recheck keeps it.
  expect(await manager.recheck()).toMatchObject({ reason: 'cancelled' });

  script('exit 2');
  const failed = { reason: 'setup_failed', lastError: 'Resolve MCP setup exited with code 2' };
  expect(await manager.repair(quiet)).toMatchObject(failed);
  vi.stubEnv('DAVINCI_RESOLVE_MCP_PYTHON', '');
  expect(await manager.repair(quiet)).toMatchObject({ state: 'running', enabled: true });

  // The launcher and the environment stay, so the files still look installed and the damage only
  // shows when the server is started.
  rmSync(join(setup.installRoot, 'src/server.py'));
  await manager.setEnabled(false);
  expect(await manager.setEnabled(true)).toMatchObject({ reason: 'sidecar_start_failed' });
  expect(await manager.repair(quiet)).toMatchObject({ state: 'running' });
  // After an install and three repairs the package's folder stands alone: unpacking leaves no
  // working folders beside it.
  expect(readdirSync(join(setup.installRoot, '..'))).toEqual([RESOLVE_PACKAGE.name]);
});

test('Resolve that is closed and opened again is connected again, by itself or by the next look', async () => {
  expect(await install()).toMatchObject({ state: 'configured' });
  resolve.change({ isOpen: false });
  expect(await manager.setEnabled(true)).toMatchObject({
    state: 'error',
    reason: 'resolve_unavailable',
    lastError: expect.stringContaining('does not answer'),
  });
  resolve.change({ isOpen: true });
  // No call is made in between, so the manager has to notice the change by itself.
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ state: 'running' }));

  resolve.change({ isOpen: false });
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ reason: 'resolve_unavailable' }));
  const { checks } = await manager.diagnose();
  // The first two checks, for the archive and the launcher, are skipped. The connection passes
  // while the probe fails, since the tool server can be reached although Resolve is closed.
  expect(checks.map(({ id, status }) => `${id} ${status}`).slice(2)).toEqual([
    'python pass',
    'mcpConnection pass',
    'resolveProbe fail',
  ]);
  resolve.change({ isOpen: true });
  expect(await manager.recheck()).toMatchObject({ state: 'running' });
});

test('agents look at DaVinci Resolve by themselves, and ask before they change anything there', async () => {
  await install();
  await manager.setEnabled(true);
  // Every action of every tool is put to its approval rule. A new action that asks first has to
  // join the list below.
  const asksFor = Object.values(getMcpAgentTools(servers)).flatMap(({ inputSchema, requireApproval }) => {
    const { properties } = inputSchema as unknown as { properties: { action: { enum: string[] } } };
    return properties.action.enum.filter((action) =>
      (requireApproval as (input: object) => boolean)({ action }),
    );
  });
  expect(asksFor.sort()).toEqual(['create_project', 'import_media', 'open_page', 'open_project']);
});

test('who switches off while it connects has it off', async () => {
  await install();
  // Not awaited, so that switching off can fall into the connecting phase.
  const started = manager.setEnabled(true);
  await vi.waitFor(() => expect(told.at(-1)).toMatchObject({ state: 'connecting' }));
  expect(await manager.setEnabled(false)).toMatchObject({ state: 'configured', enabled: false });
  // The first start must be through before the next checks, or its late end could still change the
  // state unseen.
  await started;
  expect(told.at(-1)).toMatchObject({ state: 'configured' });
  expect(servers.getAllServers()).toEqual([]);
  expect((await getSettings()).resolveMcp).toMatchObject({ enabled: false, consentAccepted: true });

  // A shutdown that overlaps a start must win as well.
  await Promise.all([manager.setEnabled(true), manager.shutdown()]);
  expect(servers.getAllServers()).toEqual([]);
});
