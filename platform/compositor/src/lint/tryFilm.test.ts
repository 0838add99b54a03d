/*
 * Runs the program on small pages and checks that `lint` reports the very problem that `render`
 * writes to stderr, and nothing where render has none. Each case gets a workspace of its own with
 * the same whole and damaged files, so that the cases can run at the same time.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ffmpeg, makeWorkspace, program } from '../../test/program';

// What lint says of a page is what becomes of its film.

const picture = ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x48', '-frames:v', '1', '-f', 'apng', 'pipe:1');
const still = ffmpeg('-f', 'lavfi', '-i', 'color=s=64x48', '-frames:v', '1', '-f', 'gif', 'pipe:1');
const data = (bytes: Buffer) => `data:image/png;base64,${bytes.toString('base64')}`;
const files = {
  'whole.png': picture,
  'cut.png': picture.subarray(0, 20),
  'torn.svg': '<svg xmlns="http://www.w3.org/2000/svg"><g></svg>',
  'still.gif': still,
  'later.html': '',
};
const unknown = 'The page shows pictures that are missing, damaged or of an unknown kind: ';

// The cut data address is expected in full: 20 bytes become 28 base64 characters after a prefix of
// 22, and these 50 stay below the 60 at which `fileName` cuts. The "…" is added all the same.
test.concurrent.each([
  [
    'pictures that no browser can show',
    `<img src="cut.png"><img src="torn.svg"><img src="whole.png" srcset="gone.png 1x"><img src="${data(picture.subarray(0, 20))}">`,
    `${unknown}cut.png, torn.svg, gone.png, ${data(picture.subarray(0, 20))}…`,
  ],
  [
    'pictures that are whole, or that nobody sees',
    `<style>.off { display: none }</style><img class="off" src="cut.png"><img src="cut.png" onerror="this.remove()">
     <img src="whole.png" srcset="whole.png 1x"><img src="${data(picture)}"><p style="background: url(still.gif)">Still</p>`,
    '',
  ],
  [
    'a page that goes elsewhere',
    '<script>location.href = "later.html"</script>',
    'The page loads itself anew: in a film it must stay',
  ],
])('lint and render agree on %s', async (_, body, problem) => {
  // At 10 frames per second 0.2 s are 2 frames, which keeps the render short.
  const page = `<div data-composition-id="film" data-duration="0.2" data-width="64" data-height="48">${body}</div>`;
  const folder = makeWorkspace(page, { 'project.json': '{}' });
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  const [lint, render] = await Promise.all([
    program.run(folder, ['lint', '--json']),
    program.run(folder, ['render', '--fps', '10']),
  ]);
  const messages = JSON.parse(lint.stdout).findings.map(({ message }: { message: string }) => message);
  // `tryFilm` ends its message with a full stop, which stderr does not have.
  expect(messages).toEqual(problem ? [`${problem}.`] : []);
  expect(render.stderr.trim()).toBe(problem);
});

test('nobody is blamed for a machine without a browser', async () => {
  const page = '<div data-composition-id="film" data-duration="1" data-width="64" data-height="48"></div>';
  const folder = makeWorkspace(page, { 'project.json': '{}' });
  // `tryFilm` gives no remarks when choosing an engine fails, so lint still ends with 0.
  const { code } = await program.run(folder, ['lint'], { ZERAVURARUS_BROWSER: '/nowhere' });
  expect(code).toBe(0);
});
