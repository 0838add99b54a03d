/*
 * Runs the small commands through `program` on little workspaces and judges them by exit code,
 * streams and the files they leave. FFmpeg makes the sounds and pictures on the spot, and also
 * decodes the result where single pixels count.
 */
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { setTimeout } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { ffmpeg, makeWorkspace, program } from '../../test/program';

const PAGE = `<div data-composition-id="film" data-duration="2" data-width="64" data-height="48">
<p id="a" class="clip" data-start="1" data-duration="1" data-track-index="2"></p><audio src="tone.wav"></audio><audio src="gone.wav"></audio></div>`;

test('info lists the film, its media and what is missing, and takes an empty folder calmly', async () => {
  const folder = makeWorkspace(PAGE);
  // Only `tone.wav` is made, 1.5 seconds long; `gone.wav` stays absent so that the answer has to
  // report it.
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=1.5', join(folder, 'tone.wav'));
  const { code, stdout } = await program.run(folder, ['info', '--json']);
  expect(code).toBe(0);
  expect(JSON.parse(stdout).composition).toMatchObject({
    id: 'film',
    width: 64,
    clips: [{ id: 'a', start: 1, duration: 1, track: 2 }],
    media: [
      { address: 'tone.wav', exists: true, length: 1.5 },
      { address: 'gone.wav', exists: false },
    ],
  });
  // The folder above the workspace has no page: that is a `problem` in the answer, not a failure,
  // and it comes as JSON even without `--json`.
  const empty = await program.run(join(folder, '..'), ['info']);
  expect([empty.code, JSON.parse(empty.stdout).problem]).toEqual([
    0,
    expect.stringContaining('no index.html'),
  ]);
});

test('lint answers one JSON object and tells errors by its exit code', async () => {
  const good = await program.run(makeWorkspace(PAGE), ['lint', '--json']);
  expect([good.code, good.stderr, JSON.parse(good.stdout)]).toEqual([
    0,
    '',
    { ok: true, errorCount: 0, warningCount: 0, findings: [] },
  ]);
  const bad = await program.run(makeWorkspace('<p>'), ['lint', '--json']);
  expect([bad.code, bad.stderr, JSON.parse(bad.stdout)]).toMatchObject([1, '', { ok: false, errorCount: 1 }]);
});

test('an answer is whole, however late it is read', async () => {
  // A string pattern replaces only the first match, so 3000 elements with one id land before the
  // clip. One error for each repeat after the first makes 2999.
  const folder = makeWorkspace(PAGE.replace('<p', `${'<b id="b"></b>'.repeat(3000)}<p`), {
    'project.json': '{}',
  });
  const child = program.start(folder, ['lint', '--json']);
  // What fits on the way is written; the rest waits for a reader.
  await setTimeout(2000);
  // An answer cut short would already fail in `JSON.parse`.
  expect(JSON.parse(await text(child.stdout!)).errorCount).toBeGreaterThan(2998);
});

test.each(['png', 'mp4'])('the key colour of a %s becomes clear', async (kind) => {
  const folder = makeWorkspace('');
  const source = join(folder, `source.${kind}`);
  // The left 32 of 64 columns are painted brown, the rest stays in the key colour.
  ffmpeg(
    ...['-f', 'lavfi', '-i', 'color=0x00ff00:s=64x48:r=10:d=0.3,drawbox=x=0:w=32:h=48:color=0x884422:t=fill'],
    ...(kind === 'png' ? ['-frames:v', '1'] : ['-pix_fmt', 'yuv420p']),
    source,
  );
  const { code, stdout } = await program.run(folder, ['remove-background', source, '--key', '#00ff00']);
  expect(code).toBe(0);
  // FFmpeg's own VP9 decoder drops the alpha plane, so libvpx has to be named, and before `-i` to
  // count for the input.
  const decoder = kind === 'png' ? [] : ['-c:v', 'libvpx-vp9'];
  const pixels = ffmpeg(
    ...decoder,
    '-i',
    stdout.trim(),
    '-frames:v',
    '1',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'rgba',
    'pipe:1',
  );
  // Four bytes a pixel, alpha last: in row 24, column 10 is byte 6187 and must stay opaque, column
  // 54 is byte 6363 and must be clear.
  expect([pixels[(24 * 64 + 10) * 4 + 3], pixels[(24 * 64 + 54) * 4 + 3]]).toEqual([255, 0]);
});

test('doctor fails only for what a film needs', async () => {
  const folder = makeWorkspace(PAGE);
  const home = { HOME: folder };
  const healthy = await program.run(folder, ['doctor', '--json'], home);
  const missing = JSON.parse(healthy.stdout).checks.filter(({ ok }: { ok: boolean }) => !ok);
  expect([healthy.code, missing.map(({ name }: { name: string }) => name)]).toEqual([
    0,
    ['fonts', 'speech model'],
  ]);
  // With this `PATH` no tool can be found, and a film does need FFmpeg.
  const ill = await program.run(folder, ['doctor'], { ...home, PATH: '/nowhere' });
  expect([ill.code, ill.stdout]).toEqual([1, expect.stringContaining('ffmpeg: FFmpeg was not found')]);
  // This test makes no `tone.wav`; the model is checked before the recording, so the model is what
  // the message names.
  const mute = await program.run(folder, ['transcribe', 'tone.wav'], home);
  expect([mute.code, mute.stderr]).toEqual([1, expect.stringContaining('There is no speech model')]);
});
