import { writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { succeeds } from '../../common/errors';
import { copyFileAtomic } from '../../platform/files';
import { fromHdr, isHdr } from '../../platform/media';
import { inScratchFolder } from '../folders';
import { letterbox } from './editVideo';
import { encodersFor } from './encodersFor';
import {
  durationOf,
  frameRateOf,
  type MediaFacts,
  type MediaStream,
  pictureOf,
  probeMedia,
  rotationOf,
} from './probeMedia';
import { type FfmpegOptions, writeWithFfmpeg } from './runFfmpeg';
import { canConvertHdr } from './stillColours';

/**
 * Joins films, or sounds, in their order. "copy" keeps their data as it is, "filter" encodes anew at the first one's
 * size; where only some have sound, the others are silent. `reEncode` does so even where it could be spared.
 */
export async function concatVideos(
  inputs: string[],
  output: string,
  { reEncode = false, ...options }: FfmpegOptions & { reEncode?: boolean } = {},
): Promise<'single' | 'copy' | 'filter'> {
  const [first] = inputs;
  if (!first) throw new Error('NO_SEGMENT_OUTPUTS');
  // Under another ending it would be a file of the old kind with a wrong name.
  const isSameKind = extname(first).toLowerCase() === extname(output).toLowerCase();
  if (inputs.length === 1 && !reEncode && isSameKind) {
    await copyFileAtomic(first, output);
    return 'single';
  }
  const facts = await Promise.all(inputs.map((input) => probeMedia(input)));
  if (!reEncode && areAlike(facts) && (await succeeds(joinByCopy(inputs, output, options)))) return 'copy';
  const args = [...(await buildConcatFilterArgs(inputs, facts)), ...encodersFor(output, { preset: 'fast' })];
  await writeWithFfmpeg(args, output, { timeoutMs: 600_000, ...options });
  return 'filter';
}

/** What a player takes from the start of a film and expects to hold until its end. */
const STEADY: (keyof MediaStream)[] = [
  'codec_type',
  'codec_name',
  'extradata_hash',
  'width',
  'height',
  'pix_fmt',
  'sample_aspect_ratio',
  'time_base',
  'sample_rate',
  'channels',
];

function areAlike(facts: MediaFacts[]): boolean {
  const marks = facts.map(({ streams }) =>
    JSON.stringify(streams.map((stream) => [...STEADY.map((key) => stream[key]), rotationOf(stream)])),
  );
  return new Set(marks).size === 1;
}

function joinByCopy(inputs: string[], output: string, options: FfmpegOptions): Promise<void> {
  return inScratchFolder('concat-', async (folder) => {
    const list = join(folder, 'list.txt');
    await writeFile(list, buildConcatList(inputs));
    const args = ['-f', 'concat', '-safe', '0', '-i', list, '-c', 'copy'];
    await writeWithFfmpeg(args, output, { timeoutMs: 300_000, ...options });
  });
}

export function buildConcatList(inputs: string[]): string {
  return inputs.map((path) => `file '${path.replaceAll("'", "'\\''")}'`).join('\n');
}

async function buildConcatFilterArgs(inputs: string[], facts: MediaFacts[]): Promise<string[]> {
  const has = ({ streams }: MediaFacts, type: 'audio' | 'video') =>
    streams.some(({ codec_type }) => codec_type === type);
  const hasPicture = facts.every((film) => has(film, 'video'));
  const hasSound = facts.some((film) => has(film, 'audio'));
  const soundOf = (at: number) =>
    has(facts[at]!, 'audio')
      ? `[${at}:a:0]aformat=sample_rates=48000:channel_layouts=stereo`
      : `anullsrc=sample_rate=48000:channel_layout=stereo,atrim=duration=${durationOf(facts[at]!) || 1}`;
  // Without a common rate the joined film would have one of millions of pictures a second, and never end.
  const frame = `${letterbox(...uprightSize(facts[0]!))},fps=${frameRateOf(pictureOf(facts[0]!)) || 30}`;
  const lightOf = (film: MediaFacts) => pictureOf(film)?.color_transfer;
  // A film has one light. Where all have the same, it stays, and players know what to do.
  const isMixed = new Set(facts.map(lightOf)).size > 1;
  const isConverted = isMixed && facts.some((film) => isHdr(lightOf(film))) && (await canConvertHdr());
  const usual = (film: MediaFacts) => (isConverted && isHdr(lightOf(film)) ? `${fromHdr('film')},` : '');
  const tracks = inputs.flatMap((_, at) => [
    ...(hasPicture ? [`[${at}:v:0]${usual(facts[at]!)}${frame},setsar=1[v${at}]`] : []),
    ...(hasSound ? [`${soundOf(at)}[a${at}]`] : []),
  ]);
  const order = inputs
    .map((_, at) => `${hasPicture ? `[v${at}]` : ''}${hasSound ? `[a${at}]` : ''}`)
    .join('');
  const [pictures, sounds] = [hasPicture ? '[v]' : '', hasSound ? '[a]' : ''];
  const counts = `n=${inputs.length}:v=${Number(hasPicture)}:a=${Number(hasSound)}`;
  return [
    ...inputs.flatMap((input) => ['-i', input]),
    '-filter_complex',
    [...tracks, `${order}concat=${counts}${pictures}${sounds}`].join(';'),
    ...[pictures, sounds].filter(Boolean).flatMap((track) => ['-map', track]),
  ];
}

/** As the film is seen: a phone stores an upright film lying down. */
function uprightSize(facts: MediaFacts): [width: number, height: number] {
  const video = pictureOf(facts);
  const [width, height] = [video?.width || 1280, video?.height || 720];
  return rotationOf(video) % 180 === 0 ? [width, height] : [height, width];
}
