/*
 * Has FFmpeg make one named colour of a picture or video transparent, and writes the result beside
 * the source or where `--output` says. `run` probes the source, turns the colour into six hex
 * digits, builds one filter and hands it to the function for pictures or videos. Both write to an
 * unfinished name, and `publish` moves it to the real one only after success, so a failed run
 * leaves no half-written result there.
 */
import { mkdir } from 'node:fs/promises';
import { basename, dirname, extname, join, resolve } from 'node:path';
import { fromHdr } from '../../../media';
import { failWith, Problem } from '../Problem';
import { probeMedia } from '../probeMedia';
import { readArguments, wrongArguments } from '../readArguments';
import { publish, removeLeftovers, unfinishedName } from '../render/publish';
import { makeScratchFolder } from '../running';
import { keepOutput, runTool } from '../runTool';

/** Makes one colour clear: a picture becomes a PNG, a video a WebM with alpha. */
export async function run(args: string[]): Promise<number> {
  const { values, file } = readArguments(
    args,
    { key: { type: 'string' }, output: { type: 'string' } },
    'picture or video',
  );
  const source = resolve(file);
  const facts = await probeMedia(source).catch(failWith(`${file} cannot be read`));
  if (!facts.video) throw new Problem(`There is no picture in ${file}`);
  if (!values.key) {
    throw new Problem(
      'No model that finds people by itself is installed: name the colour behind them, as in --key "#00ff00"',
    );
  }
  const key = await readColour(values.key);

  // The codec is asked as well as the duration, so a GIF counts as a picture even when it moves,
  // and gives one PNG.
  const isVideo = facts.duration > 0 && !/^(png|mjpeg|webp|bmp|gif|tiff)$/.test(facts.video.codec);
  const stem = basename(source, extname(source));
  // `film.mp4` becomes `film-clear.webm` in the same folder, and `photo.jpg` becomes
  // `photo-clear.png`.
  const output = values.output
    ? resolve(values.output)
    : join(dirname(source), `${stem}-clear.${isVideo ? 'webm' : 'png'}`);
  await mkdir(dirname(output), { recursive: true }).catch(failWith('The result has no place'));
  await removeLeftovers(output);
  const unfinished = unfinishedName(output);
  // Goes in front of `colorkey`, so the key is compared with the converted colours and not with
  // the HDR ones.
  const light = facts.video.isHdr ? `${fromHdr('picture')},` : '';
  const filter = `${light}colorkey=0x${key}:0.28:0.08${withoutGlow(key)}`;
  await (isVideo ? clearVideo : clearPicture)(source, filter, unfinished).catch(
    failWith('The result could not be written'),
  );
  await publish(unfinished, output);
  process.stdout.write(`${output}\n`);
  return 0;
}

/** Red, green and blue, two digits each. */
async function readColour(text: string): Promise<string> {
  // Six digits are taken with or without `#`; anything else is looked up as a name.
  const digits = /^#?([0-9a-f]{6})$/i.exec(text)?.[1];
  if (digits) return digits;
  // The "green" of style sheets is a dark one; screens are bright.
  const name = text.toLowerCase() === 'green' ? 'lime' : text.toLowerCase();
  const names = await runTool('ffmpeg', ['-colors']);
  // Each line holds a name, spaces and `#` with the digits, so `Lime  #00ff00` becomes `lime` and
  // `00ff00`.
  const named = names.split('\n').map((line) => line.toLowerCase().split(/\s+#/));
  const found = named.find(([known]) => known === name)?.[1];
  if (!found) throw wrongArguments(`--key must be a colour such as "#00ff00" or "green", not "${text}"`);
  return found.trim();
}

async function clearPicture(source: string, filter: string, target: string): Promise<void> {
  // The prefix `file:` keeps FFmpeg from reading a name with a colon in it as a protocol. `rgba`
  // keeps the transparency that the filter made, and one frame is enough.
  await runTool('ffmpeg', [
    ...['-i', `file:${source}`, '-vf', `${filter},format=rgba`, '-frames:v', '1'],
    ...['-c:v', 'png', '-f', 'image2', '-update', '1', `file:${target}`],
  ]);
}

async function clearVideo(source: string, filter: string, target: string): Promise<void> {
  // The first pass goes through a pipe into the scratch folder; the second copies it without
  // encoding again, so it costs no quality.
  const stream = join(await makeScratchFolder(), 'clear');
  await keepOutput(
    [
      ...['-i', `file:${source}`, '-vf', `${filter},format=yuva420p`],
      ...['-c:v', 'libvpx-vp9', '-crf', '24', '-b:v', '0', '-row-mt', '1', '-auto-alt-ref', '0'],
      ...['-c:a', 'libopus', '-f', 'webm', 'pipe:1'],
    ],
    stream,
  );
  // A stream does not know its length: the copy does, and can be sought.
  await runTool('ffmpeg', ['-i', `file:${stream}`, '-c', 'copy', '-f', 'webm', `file:${target}`]);
}

/** A green or blue screen also shines on the edges of what stands before it. */
function withoutGlow(key: string): string {
  // `00ff00` gives 0, 255, 0 and so the green correction. One colour must be strictly the
  // strongest: yellow, `ffff00`, gets none.
  const [red = 0, green = 0, blue = 0] = Buffer.from(key, 'hex');
  if (green > red && green > blue) return ',despill=type=green';
  return blue > red && blue > green ? ',despill=type=blue' : '';
}
