/*
 * Checks the lint service, the parser of its output and the command runner beneath it. Apart from
 * the parser test, which gets its text directly, the tests first have a small script play the
 * renderer. All runs share one temporary workspace folder, and a played script stays until the
 * next one replaces it.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import {
  buildZeravurarusCliEnv,
  findZeravurarusCliPath,
  runZeravurarusCli,
} from '../commandLine/commandLine';
import { moveHome, playRenderer } from '../fixtures';
import { parseZeravuraruLintOutput } from './parseZeravuraruLintOutput';
import { ZeravuraruLintService } from './ZeravuraruLintService';

const workspace = mkdtempSync(join(tmpdir(), 'workspace-'));
// Vitest takes a function returned from a hook for its teardown; void makes sure that nothing is
// returned.
beforeAll(() => void moveHome());

// Exit code 1 without output is still "pass", which is why the code is checked beside the state.
// In the last case the telemetry line is dropped, and a bare errorCount is enough for "issues"
// without any finding.
test.each([
  ['console.log(JSON.stringify({ ok: true }))', 'pass', 0],
  ['process.exit(1)', 'pass', 1],
  ['console.error("Error: boom"); process.exit(1)', 'unparsed', 1],
  [
    'console.log("zeravurarus telemetry is off"); console.log(`{"errorCount": 2}`); process.exitCode = 1',
    'issues',
    1,
  ],
])('a linter that runs %s', async (script, lintState, exitCode) => {
  playRenderer(script);
  expect(await new ZeravuraruLintService().lint(workspace)).toMatchObject({ lintState, exitCode });
});

// The errorCount of 9 loses to the two findings that are kept. "fatal" is no known severity and
// becomes "warning". The last diagnostic is dropped although it has a text, because its empty
// message is a string and so wins.
test('findings are read from every list and counted anew', () => {
  const output = `note\n${JSON.stringify({
    errorCount: 9,
    diagnostics: [
      { text: 'late', level: 'fatal', path: 'a.css' },
      { severity: 'error' },
      { message: '', text: 'x' },
    ],
    findings: [{ message: 'No root', severity: 'error', file: 'index.html', line: 3, rule: 'root' }],
  })}\nbye`;
  expect(parseZeravuraruLintOutput(output)).toEqual({
    findings: [
      { message: 'No root', severity: 'error', file: 'index.html', line: 3, rule: 'root' },
      { message: 'late', severity: 'warning', file: 'a.css' },
    ],
    summary: { errors: 1, warnings: 1, infos: 0 },
  });
  expect(parseZeravuraruLintOutput('{"other": 1}').rawText).toBe('{"other": 1}');
});

test('a command of the renderer answers with all it wrote, or is stopped', async () => {
  playRenderer(
    'console.log(process.env.NODE_ENV, process.cwd()); console.error(process.argv[2]); process.exit(2)',
  );
  expect(await runZeravurarusCli(workspace, ['info'])).toEqual({
    exitCode: 2,
    stdout: `production ${workspace}\n`,
    stderr: 'info\n',
  });
  await expect(runZeravurarusCli('/gone', ['info'])).rejects.toThrow('There is no folder /gone');
  // This script never ends by itself, so only the limit of 300 ms or the signal can stop it.
  playRenderer('setInterval(() => {}, 1000)');
  const stuck = runZeravurarusCli(workspace, ['doctor', '--json'], 300);
  await expect(stuck).rejects.toThrow('ZeravUrarus CLI timed out after 300ms: doctor --json');
  const aborted = runZeravurarusCli(workspace, ['doctor'], 60_000, 'production', AbortSignal.timeout(100));
  await expect(aborted).rejects.toThrow('aborted');
  expect(() => findZeravurarusCliPath('/a', () => false)).toThrow(
    'ZeravUrarus CLI not found. Searched: /a/platform/compositor/dist/cli.js, /a.unpacked/platform/compositor/dist/cli.js',
  );
});

test('the renderer finds FFmpeg where a desktop program does not look', () => {
  playRenderer('');
  const { PATH, OWN, ZERAVURARUS_CLI } = buildZeravurarusCliEnv({ PATH: '/mine:/usr/local/bin', OWN: '1' });
  const resources = join(import.meta.dirname, '../../../resources');
  // The caller's own folders stay in front, and /usr/local/bin may appear twice.
  expect(PATH).toBe(
    `/mine:/usr/local/bin:${resources}/ffmpeg/bin:/opt/homebrew/bin:/usr/local/bin:/opt/homebrew/sbin:/usr/local/sbin`,
  );
  expect([OWN, ZERAVURARUS_CLI]).toEqual(['1', expect.stringMatching(/compositor.dist.cli.js$/)]);
});
