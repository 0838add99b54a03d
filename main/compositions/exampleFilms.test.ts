import { cpSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { extname, join, relative } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { builtCompositor } from '../../platform/compositor/test/buildOnce';
import { ffmpeg } from '../../platform/compositor/test/program';
import { clip, picture, tone } from '../../tests/doubles';
import { putFile } from '../../tests/projects';
import { FfmpegService, writeWithFfmpeg } from '../media';
import { openMemoryDatabase } from '../memory';
import { createProject } from '../projects';
import { moveHome, openWindow, rendererFolder } from './fixtures';
import { registerZeravuraruHandlers } from './registerZeravuraruHandlers';
import { startCompositions } from './startCompositions';
import { workspaceFiles } from './workspace/workspaceFiles';

// Agents learn from the pages in their skills, and copy them: each must pass the linter without a warning and become
// a film.

const SKILLS = join(import.meta.dirname, '../../resources/skills');
/**
 * Read while the module loads, because test.each needs its rows before beforeAll has run.
 */
const files = readdirSync(SKILLS, { recursive: true, encoding: 'utf8' }).map((name) => join(SKILLS, name));
const window = openWindow();
/** As long as any shot. */
let longClip: Buffer;

beforeAll(async () => {
  const home = moveHome();
  writeFileSync(join(home, 'clip.mp4'), clip);
  const long = join(home, 'long.mp4');
  // Thirty repeats after the first pass make the clip 31 times as long, and copying the streams
  // avoids encoding it again.
  await writeWithFfmpeg(['-stream_loop', '30', '-i', join(home, 'clip.mp4'), '-c', 'copy'], long);
  longClip = readFileSync(long);
  cpSync(builtCompositor(), rendererFolder(), { recursive: true });
  startCompositions(openMemoryDatabase(join(home, 'memory.db')));
  registerZeravuraruHandlers();
});

/** A new project whose film is this page, with media of any content where the page names some. */
async function projectWith(page: string): Promise<string> {
  const { id } = await createProject({ topic: 'Tea', aspectRatio: '16:9' }, workspaceFiles);
  // Media are chosen by extension: the long clip for .mp4, a picture for .png and .jpg, and a tone
  // for whatever else is named under assets.
  for (const [path = ''] of page.matchAll(/assets\/[\w./-]+/g)) {
    const kind = extname(path);
    putFile(id, path, kind === '.mp4' ? longClip : /^\.(png|jpg)$/.test(kind) ? await picture() : tone(1));
  }
  putFile(id, 'index.html', page);
  return id;
}

const lint = async (projectId: string) => {
  // A failed call returns its whole answer, so the comparison with an empty list fails and shows
  // the reason.
  const answer = await window.ask('zeravuraru:lint', { projectId });
  return answer.success ? answer.data?.findings : answer;
};

const pages = files.filter((file) => file.endsWith('.html'));

test.each(pages.map((file) => [relative(SKILLS, file), file]))('%s', async (_, file) => {
  const page = readFileSync(file, 'utf8');
  const projectId = await projectWith(page);
  expect(await lint(projectId)).toEqual([]);
  const rendered = await window.ask('zeravuraru:render', { projectId, fps: 2, quality: 'draft' });
  expect(rendered).toMatchObject({ success: true });
  const output = rendered.success ? rendered.data!.output : '';
  // The dot does not match a line break, so the root must carry its id and these attributes on one
  // line, with the id first and whole numbers as values. Otherwise this gives NaN and the
  // comparison fails.
  const rootOf = (name: string) =>
    Number(new RegExp(`data-composition-id.*data-${name}="(\\d+)"`).exec(page)?.[1]);
  expect(await new FfmpegService().getVideoInfo(output)).toEqual({
    width: rootOf('width'),
    height: rootOf('height'),
    duration: rootOf('duration'),
    fps: 2,
  });
  // At no moment does the viewer look at an empty frame.
  const grey = ffmpeg('-i', output, '-vf', 'scale=64:64', '-f', 'rawvideo', '-pix_fmt', 'gray', 'pipe:1');
  // A frame is 64 × 64 = 4096 bytes, one for each grey pixel: three seconds at 2 fps give six
  // frames, or 24576 bytes. A frame of one colour has a spread of 0 and fails.
  for (let at = 0; at < grey.length; at += 64 * 64) {
    const frame = grey.subarray(at, at + 64 * 64);
    expect(Math.max(...frame) - Math.min(...frame), `frame ${at / 64 / 64}`).toBeGreaterThan(40);
  }
});

test('the pieces of code in the texts pass the linter', async () => {
  for (const file of files.filter((name) => name.endsWith('.md'))) {
    const blocks = [...readFileSync(file, 'utf8').matchAll(/^```html\n([\s\S]*?)^```/gm)].map(
      ([, code = '']) => code,
    );
    const pieces = blocks.filter((code) => !code.startsWith('<!doctype'));
    // Blocks without a doctype are fragments, so those of one text are joined inside a single
    // composition with a timeline. Their ids therefore share one page.
    const together = `<script src="gsap.min.js"></script><script>const tl = gsap.timeline({ paused: true });
window.__timelines = { film: tl };</script>
<div data-composition-id="film" data-duration="9" data-width="1280" data-height="720">${pieces.join('\n')}</div>`;
    const whole = blocks.filter((code) => !pieces.includes(code));
    // The joined page is left out when a text has no fragments, since it would be an empty
    // composition.
    for (const page of [...whole, ...(pieces.length > 0 ? [together] : [])]) {
      expect(await lint(await projectWith(page)), file).toEqual([]);
    }
  }
});
