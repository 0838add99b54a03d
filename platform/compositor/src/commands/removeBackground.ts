import { basename, dirname, extname, join, resolve } from 'node:path';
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
  const key = /^#?([0-9a-f]{6})$/i.exec(values.key)?.[1] ?? /^[a-z]+$/i.exec(values.key)?.[0];
  if (!key) throw wrongArguments(`--key must be a colour such as "#00ff00" or "green", not "${values.key}"`);

  const isVideo = facts.duration > 0 && !/^(png|mjpeg|webp|bmp|gif|tiff)$/.test(facts.video.codec);
  const stem = basename(source, extname(source));
  const output = values.output
    ? resolve(values.output)
    : join(dirname(source), `${stem}-clear.${isVideo ? 'webm' : 'png'}`);
  await removeLeftovers(output);
  const unfinished = unfinishedName(output);
  const colour = /^[0-9a-f]{6}$/i.test(key) ? `0x${key}` : key;
  const filter = `colorkey=${colour}:0.28:0.08${withoutGlow(colour)}`;
  await (isVideo ? clearVideo : clearPicture)(source, filter, unfinished).catch(
    failWith('The result could not be written'),
  );
  await publish(unfinished, output);
  process.stdout.write(`${output}\n`);
  return 0;
}

async function clearPicture(source: string, filter: string, target: string): Promise<void> {
  await runTool('ffmpeg', [
    ...['-i', `file:${source}`, '-vf', `${filter},format=rgba`, '-frames:v', '1'],
    ...['-c:v', 'png', '-f', 'image2', '-update', '1', `file:${target}`],
  ]);
}

async function clearVideo(source: string, filter: string, target: string): Promise<void> {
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
function withoutGlow(colour: string): string {
  const named: Record<string, string> = { green: '0x008000', lime: '0x00ff00', blue: '0x0000ff' };
  const light = Number(named[colour.toLowerCase()] ?? colour);
  const [red, green, blue] = [light >> 16, (light >> 8) & 255, light & 255];
  if (green > red && green > blue) return ',despill=type=green';
  return blue > red && blue > green ? ',despill=type=blue' : '';
}
