/*
 * Tests the tools that reach outside the app: one runs commands, the other fetches web pages and
 * turns them into Markdown. Commands really run as child processes, while the pages come from
 * doubles that are started once and shared. The short helpers pass a call through callTool, so the
 * tests see the answer that a model would get, with failures told in it.
 */
import { mkdirSync, realpathSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { callTool } from '../../tests/callTool';
import { type Doubles, startDoubles } from '../../tests/doubles';
import { getProjectsDir } from '../folders';
import { createExecTool, createWebFetchTool } from '.';
import { htmlToMarkdown } from './web/htmlToMarkdown';

let doubles: Doubles;
beforeAll(async () => {
  doubles = await startDoubles();
  doubles.useHere();
  // The projects folder has to exist before the working directory test makes a project and a link
  // inside it.
  mkdirSync(getProjectsDir(), { recursive: true });
});
afterAll(() => doubles.stop());

const exec = (command: string[], more = {}) => callTool(createExecTool(), { command, ...more });
const node = (script: string, more = {}) => exec(['node', '-e', script], more);
const fetchPage = (url: string, more = {}) => callTool(createWebFetchTool(), { url, ...more });

// The name is compared without its folder and in lower case, so /bin/RM counts as rm. In the last
// row git itself may run, and it is the text of its argument that is refused.
test.each([
  [['/bin/RM', 'x'], "Command 'rm' is not allowed for security reasons"],
  [['bash', '-c', 'ls'], "Command 'bash' is not allowed for security reasons"],
  [['/usr/bin/env', 'rm', 'x'], "Command 'env' is not allowed for security reasons"],
  [['git', 'rm -rf /'], 'Command contains blocked pattern: rm -rf /'],
])('%j is refused', async (command, error) => {
  expect(await exec(command)).toMatchObject({ success: false, exitCode: null, stderr: error, error });
});

test('a command works in a project or a temporary folder, wherever links and dots lead', async () => {
  const projects = getProjectsDir();
  mkdirSync(join(projects, 'p1'));
  symlinkSync('/etc', join(projects, 'link'));
  const where = async (cwd: string) => (await node('process.stdout.write(process.cwd())', { cwd })).stdout;
  expect(await where('~/.tessaloom/projects/p1')).toBe(realpathSync(join(projects, 'p1')));
  expect(await where('/tmp')).toBe(realpathSync('/tmp'));
  // Most of these look right as text: '/tmp/../etc' begins with /tmp, '-other' shares its
  // beginning with the projects folder, and the link lies inside that folder but leads to /etc.
  // The last does not exist.
  for (const cwd of [
    '/etc',
    '/tmp/../etc',
    `${projects}-other`,
    join(projects, 'link'),
    join(projects, 'gone'),
  ]) {
    expect(await node('', { cwd }), cwd).toMatchObject({
      success: false,
      error: 'Invalid working directory',
    });
  }
});

test('a command gets none of our keys, but the way to the compositor', async () => {
  process.env.SOME_API_KEY = 'secret';
  const { stdout } = await node('console.log(JSON.stringify(process.env))');
  // Removed before the checks, so a failing one leaves nothing behind in the environment of the
  // tests.
  delete process.env.SOME_API_KEY;
  expect(stdout).not.toContain('secret');
  expect(JSON.parse(stdout).HOME).toBe(process.env.HOME);
});

test('long output is cut, failures are told, and nothing outlives its time', async () => {
  const long = await node('process.stdout.write("x".repeat(200000))');
  expect(long).toMatchObject({ success: true, truncated: true, exitCode: 0 });
  // Of 200,000 characters the first 50,000 are kept and a note is added. The command still counts
  // as a success.
  expect(long.stdout).toBe(`${'x'.repeat(50_000)}\n... (output truncated)`);
  expect(await node('console.error("no"); process.exit(2)')).toMatchObject({ exitCode: 2, stderr: 'no\n' });
  expect(await exec(['no-such-program'])).toMatchObject({
    exitCode: null,
    error: expect.stringContaining('ENOENT'),
  });

  // Its child holds the output open; without an end to that too there would be no answer.
  const child = 'require("child_process").spawn("sleep", ["1000"], { stdio: "inherit" })';
  expect(await node(child, { timeout_ms: 1000 })).toMatchObject({
    success: false,
    error: 'Command timed out',
    duration_ms: 1000,
  });
  // Here the command ends at once and leaves its child running with the output open. The answer
  // must come all the same.
  expect(await node(`${child}.unref()`)).toMatchObject({ success: true });
  // One in a session of its own cannot be found and ended with the rest.
  const apart = child.replace('}', ', detached: true }');
  // The first closing brace is that of the spawn options, so the child becomes detached. It prints
  // its process id because the test has to end it by hand; it would sleep on for 1000 seconds.
  const left = await node(`const c = ${apart}; c.unref(); console.log(c.pid)`);
  expect(left).toMatchObject({ success: true, stdout: expect.stringMatching(/^\d+\n$/) });
  process.kill(Number(left.stdout));
});

test('a page is read as text with its title', async () => {
  doubles.files.put('/a.html', '<title>Tea &amp; milk</title><nav>Home</nav><h2>Leaves</h2><p>Green.</p>');
  expect(await fetchPage('http://files.doubles.test/a.html')).toEqual({
    success: true,
    url: 'http://files.doubles.test/a.html',
    title: 'Tea & milk',
    content: '## Leaves\n\nGreen.',
    wordCount: 3,
  });
  expect((await fetchPage('http://files.doubles.test/gone')).error).toMatch(/^HTTP 404: /);
  // Stores the file under one and the same address and gives back its content, or the error where
  // there is none.
  const read = async (...file: [content: string | Uint8Array, type: string]) => {
    doubles.files.put('/b', ...file);
    const { content, error } = await fetchPage('http://files.doubles.test/b');
    return content || error;
  };
  expect(await read('# Tea\n\n- green\n', 'text/plain')).toBe('# Tea\n\n- green\n');
  // The charset of the content type decides how the bytes are read; they are no valid UTF-8.
  expect(await read(new Uint8Array([0x93, 0xfa, 0x96, 0x7b]), 'text/html; charset=Shift_JIS')).toBe('日本');
  expect(await read('%PDF', 'application/pdf')).toBe('This is no page to read: application/pdf');
});

test('a script page is read by the reader service', async () => {
  // The address is stored with its query, so the page is found only if the query survives the way
  // to the reader service.
  doubles.pages.put('https://example.com/a?b=1', 'Tea', 'Leaves.');
  const page = await fetchPage('https://example.com/a?b=1', { useJina: true });
  expect(page).toMatchObject({
    success: true,
    title: 'Tea',
    content: expect.stringMatching(/^URL Source.*Leaves\.$/s),
  });
  expect(await fetchPage('https://example.com/b', { useJina: true })).toMatchObject({
    error: 'Jina Reader failed: HTTP 422',
  });
});

test.each([
  'ftp://example.com/',
  'http://localhost/',
  'http://[::1]/',
  'http://172.200.0.1/',
  'http://0x7f.1/',
])('%s is no public page', async (url) => {
  // The reader service is no way round the check: the address is refused alike with and without
  // it. 0x7f.1 is another spelling of 127.0.0.1.
  for (const useJina of [false, true]) {
    expect((await fetchPage(url, { useJina })).error).toBe(
      'Blocked URL: only public HTTP/HTTPS URLs are allowed',
    );
  }
});

test('a page becomes Markdown', () => {
  // The list items and table cells are left unclosed, as HTML allows. A link without text is shown
  // by its address, the script vanishes, and the two spaces inside pre are kept.
  const html = `<p>A <b>big</b> <a href="/x">link</a> <a href="/y"></a><script>no</script>
    <ul><li>one<li>two</ul><table><tr><td>a<td>b</table><pre><code>x  y</code></pre>`;
  expect(htmlToMarkdown(html)).toEqual({
    title: 'Untitled',
    content: 'A **big** [link](/x) /y\n\n- one\n- two\n\na | b |\n\n```\nx  y\n```',
  });
});
