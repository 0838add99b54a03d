import { writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { succeeds } from '../../common/errors';
import { copyFileAtomic } from '../../platform/files';
import { fromHdr, isHdr } from '../../platform/media';
import { inScratchFolder } from '../folders';
import { letterbox } from './editVideo';
import { encodersFor, isSound, soundEncoder } from './encodersFor';
import {
  durationOf,
  frameRateOf,
  type MediaFacts,
  type MediaStream,
  pictureOf,
  probeMedia,
  rotationOf,
  soundOf,
  uprightSize,
} from './probeMedia';
import { type FfmpegOptions, writeWithFfmpeg } from './runFfmpeg';
import { canConvertHdr } from './stillColours';

/**
 * Joins films, or sounds, in their order. "copy" keeps their pictures as they are, "filter" encodes anew at the first
 * one's size; where only some have sound, the others are silent. `reEncode` does so even where it could be spared.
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
  const sound = areLong(facts) ? [] : joinedSound(facts, output);
  if (!reEncode && sound && areAlike(facts) && (await succeeds(joinByCopy(inputs, sound, output, options))))
    return 'copy';
  const encoding = encodersFor(output, { preset: 'fast', audioBitrate: bitrateOf(facts) });
  const args = [...(await buildConcatFilterArgs(inputs, facts, output)), ...encoding];
  // Only for an ffmpeg that hangs: a few minutes from a phone take a small machine an hour.
  await writeWithFfmpeg(args, output, { timeoutMs: 6_000_000, ...options });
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

/** Hours of sound take too long to encode. So few joints are copied as they are: nobody hears the little they are off. */
function areLong(facts: MediaFacts[]): boolean {
  const total = facts.reduce((sum, film) => sum + durationOf(film), 0);
  return total / facts.length >= 600;
}

/**
 * How the sound gets through a joint: each piece begins with some padding, and may end before its picture. Copied, the
 * one is heard and the other lost, and sound and picture drift apart. Nothing where only the filter is exact.
 */
function joinedSound(facts: MediaFacts[], output: string): string[] | undefined {
  const codec = soundOf(facts[0]!)?.codec_name;
  if (!codec) return [];
  // A plain stream of AAC tells no length: what is joined behind it would come too early, and be lost.
  const isInexact = ['mp3', 'opus', 'vorbis'].includes(codec) || facts[0]!.format.format_name === 'aac';
  if (isSound(output) && isInexact) return undefined;
  const wishes = codec.startsWith('pcm_') ? { audioCodec: codec } : { audioBitrate: bitrateOf(facts) };
  const timed = 'aresample=async=1:min_hard_comp=0.01:first_pts=0';
  return ['-af', timed, ...soundEncoder(output, wishes)];
}

/** The highest among compressed sounds, if it is more than a new sound gets anyway. */
function bitrateOf(facts: MediaFacts[]): string | undefined {
  const rates = facts.map((film) => {
    const { codec_name = '', bit_rate } = soundOf(film) ?? {};
    return /^(pcm_|flac|alac)/.test(codec_name) ? 0 : Number(bit_rate) || 0;
  });
  const highest = Math.max(...rates);
  return highest > 128_000 ? String(highest) : undefined;
}

function joinByCopy(
  inputs: string[],
  sound: string[],
  output: string,
  options: FfmpegOptions,
): Promise<void> {
  return inScratchFolder('concat-', async (folder) => {
    const list = join(folder, 'list.txt');
    await writeFile(list, buildConcatList(inputs));
    // An M4A could hold the pictures, too.
    const tracks = isSound(output) ? ['-vn'] : [];
    const args = ['-copyts', '-f', 'concat', '-safe', '0', '-i', list, ...tracks, '-c', 'copy', ...sound];
    await writeWithFfmpeg(args, output, { timeoutMs: 300_000, ...options });
  });
}

export function buildConcatList(inputs: string[]): string {
  return inputs.map((path) => `file '${path.replaceAll("'", "'\\''")}'`).join('\n');
}

async function buildConcatFilterArgs(
  inputs: string[],
  facts: MediaFacts[],
  output: string,
): Promise<string[]> {
  const has = ({ streams }: MediaFacts, type: 'audio' | 'video') =>
    streams.some(({ codec_type }) => codec_type === type);
  // The cover of a song is a picture, too.
  const hasPicture = !isSound(output) && facts.every((film) => has(film, 'video'));
  const hasSound = facts.some((film) => has(film, 'audio'));
  const readSound = (at: number) =>
    has(facts[at]!, 'audio')
      ? `[${at}:a:0]aformat=sample_rates=48000:channel_layouts=stereo`
      : `anullsrc=sample_rate=48000:channel_layout=stereo,atrim=duration=${durationOf(facts[at]!) || 1}`;
  // Without a common rate the joined film would have one of millions of pictures a second, and never end.
  const frame = `${letterbox(...frameOf(facts[0]!))},fps=${frameRateOf(pictureOf(facts[0]!)) || 30}`;
  const lightOf = (film: MediaFacts) => pictureOf(film)?.color_transfer;
  // A film has one light. Where all have the same, it stays, and players know what to do.
  const isMixed = new Set(facts.map(lightOf)).size > 1;
  const isConverted = isMixed && facts.some((film) => isHdr(lightOf(film))) && (await canConvertHdr());
  const usual = (film: MediaFacts) => (isConverted && isHdr(lightOf(film)) ? `${fromHdr('film')},` : '');
  const tracks = inputs.flatMap((_, at) => [
    ...(hasPicture ? [`[${at}:v:0]${usual(facts[at]!)}${frame},setsar=1[v${at}]`] : []),
    ...(hasSound ? [`${readSound(at)}[a${at}]`] : []),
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

function frameOf(facts: MediaFacts): [width: number, height: number] {
  const [width, height] = uprightSize(pictureOf(facts));
  return width && height ? [width, height] : [1280, 720];
}
