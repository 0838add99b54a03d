/*
 * Turns the layered drawings of a prompt into PNG pictures and short MP4 films, and WAV sound into
 * MP3. A picture is the layers put on top of each other; a film gives the same layers to ffmpeg as
 * looping stills and moves them at different speeds, which gives depth. sharp and ffmpeg's path
 * are loaded when first needed, not with the module.
 */
import { execFile } from 'node:child_process';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { drawScene, SNOW } from './painter';

/** A picture of what the prompt says. */
export async function paint(prompt: string, width: number, height: number): Promise<Buffer> {
  const { default: sharp } = await import('sharp');
  const { back, front, weather } = drawScene(prompt, width, height);
  const layers = [front, ...(weather ? [weather] : [])].map((drawing) => ({ input: Buffer.from(drawing) }));
  // The weather sheet is twice as high as the frame, and sharp refuses a layer larger than the
  // picture below it.
  const cut = layers.map(async ({ input }) => ({
    input: await sharp(input).extract({ left: 0, top: 0, width, height }).png().toBuffer(),
  }));
  return sharp(Buffer.from(back))
    .composite(await Promise.all(cut))
    .png()
    .toBuffer();
}

const FRAMES = 24;
/** How far the far and the near drawing move, as a share of the frame. */
const [FAR, NEAR] = [0.03, 0.1];

/** The same picture for some seconds, or `first`: the camera drifts past it, and rain and snow fall. */
export async function shoot(
  prompt: string,
  width: number,
  height: number,
  seconds: number,
  first?: Buffer,
): Promise<Buffer> {
  const [{ default: sharp }, { getFfmpegPath }] = await Promise.all([
    import('sharp'),
    import('../../../main/media'),
  ]);
  const folder = await mkdtemp(join(tmpdir(), 'film-'));
  try {
    const scene = drawScene(prompt, width, height);
    const nothing = '<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>';
    // A given first picture replaces sky and land, with an empty drawing in front, but the weather
    // still comes from the prompt.
    const { back, front, weather } = first ? { ...scene, back: first, front: nothing } : scene;
    // Each layer is larger than the frame by about the way it drifts, so its edge stays out of
    // view: the near one is 1408 wide for a frame of 1280 and moves 128.
    const wider = (share: number) => ({
      width: even(width * (1 + share)),
      height: even(height * (1 + share)),
    });
    const drawings: [string | Buffer, object | undefined][] = [
      [back, wider(FAR)],
      [front, wider(NEAR)],
    ];
    if (weather) drawings.push([weather, undefined]);
    const inputs: string[] = [];
    for (const [at, [drawing, size]] of drawings.entries()) {
      // The number matters: drawings are inputs 0, 1 and 2 in the filter steps below.
      const file = join(folder, `${at}.png`);
      await writeFile(
        file,
        await sharp(Buffer.from(drawing))
          .resize({ ...size, fit: 'fill' })
          .png()
          .toBuffer(),
      );
      inputs.push('-loop', '1', '-framerate', String(FRAMES), '-t', String(seconds), '-i', file);
    }
    // The share of the way covered at time t, from 0 to 1; a pan to the left runs it backwards,
    // and a static camera stays in the middle.
    const way = /左移|pan left/.test(prompt)
      ? `(1-t/${seconds})`
      : /固定|static/.test(prompt)
        ? '0.5'
        : `t/${seconds}`;
    const drift = (share: number) => `x='-${width * share}*${way}':y=-${Math.round((height * share) / 2)}`;
    // Each step lays one drawing over the result of the last. The final one has no label, which
    // makes it the output. The weather starts one frame height above and falls; at the wrap its
    // repeated halves hide the jump. The quotes keep the commas of mod() from splitting the
    // filter.
    const steps = [
      `color=black:s=${even(width)}x${even(height)}:r=${FRAMES}:d=${seconds}[frame]`,
      `[frame][0]overlay=${drift(FAR)}[far]`,
      `[far][1]overlay=${drift(NEAR)}${weather ? '[near]' : ''}`,
      ...(weather
        ? [`[near][2]overlay=x=0:y='mod(t*${height * (SNOW.test(prompt) ? 0.15 : 1.6)},${height})-${height}'`]
        : []),
    ];
    const film = join(folder, 'film.mp4');
    const encoding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-crf', '20', '-pix_fmt', 'yuv420p'];
    const args = [
      '-v',
      'error',
      ...inputs,
      '-filter_complex',
      steps.join(';'),
      '-t',
      String(seconds),
      ...encoding,
      film,
    ];
    await promisify(execFile)(await getFfmpegPath(), args);
    // The await is needed: without it the folder would be removed while the film is still being
    // read.
    return await readFile(film);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/**
 * The yuv420p format halves the colour planes, so x264 needs even sides: 405 becomes 406.
 */
const even = (side: number) => Math.round(side / 2) * 2;

/** A WAV as an MP3. */
export async function toMp3(sound: Buffer): Promise<Buffer> {
  const { getFfmpegPath } = await import('../../../main/media');
  const program = execFile(
    await getFfmpegPath(),
    ['-v', 'error', '-i', 'pipe:0', '-f', 'mp3', 'pipe:1'],
    { encoding: 'buffer', maxBuffer: 64 * 1024 * 1024 },
    () => undefined,
  );
  // Closing the input tells ffmpeg that the sound is complete; otherwise it would wait for more.
  program.stdin?.end(sound);
  const pieces: Buffer[] = [];
  for await (const piece of program.stdout ?? []) pieces.push(Buffer.from(piece));
  return Buffer.concat(pieces);
}
