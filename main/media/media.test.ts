/*
 * Runs the media functions against the real ffmpeg and ffprobe and judges them by the pictures and
 * sounds that come out. Small films are generated whose brightness or beeps tell the time, then
 * cut, joined, resized, recorded or read for stills, and the results are decoded to raw bytes and
 * measured. The tests share one temporary folder and one film made before they run, while those
 * that need special material make their own. Refused input is tested as well: files cut short,
 * playlists under a film's name, oversized pictures and addresses that are not on the web.
 */
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readdirSync, readlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { broadcast, tone } from '../../tests/doubles';
import { checkMedium, FfmpegService, isTrimDurationWithinLimit, recordingsClosed, recordLiveStream } from '.';
import { buildConcatList } from './concatVideos';
import { isAppFfmpegPath, listFfmpegCandidates, verifyFfmpegBinaries } from './ffmpegPrograms';
import { parseFrameRate, probeMedia, rotationOf } from './probeMedia';
import { runFfmpeg } from './runFfmpeg';

/**
 * Taken off the instance, these are called without a receiver, so they must go on working when
 * `this` is not the service.
 */
const {
  concatVideos,
  extractFrame,
  extractWavSegment,
  getDuration,
  getLastPictureTime,
  getVideoInfo,
  resizeVideo,
  trimVideoAccurate,
} = new FfmpegService();
/**
 * Shared by the tests of this file, so a new test needs names of its own. Using one twice
 * overwrites the earlier file without a question, since `runFfmpeg` passes `-y`.
 */
const folder = mkdtempSync(join(tmpdir(), 'media-'));
const at = (name: string) => join(folder, name);

/** Every picture is a little brighter than the one before, so that its brightness tells its time. */
async function makeFilm(
  name: string,
  { size = '160x90', seconds = 2, sound = true, rate = 10 } = {},
): Promise<string> {
  // Picture N gets luma 2N, which must stay below 256: at ten pictures a second, 12 seconds end
  // with picture 119 and luma 238. A much longer film would no longer tell its time.
  const picture = `color=black:size=${size}:rate=${rate}:duration=${seconds},format=gray,geq=lum=N*2`;
  const tone = ['-f', 'lavfi', '-i', `sine=duration=${seconds}`, '-shortest'];
  await runFfmpeg(['-f', 'lavfi', '-i', picture, ...(sound ? tone : []), at(name)]);
  return at(name);
}

async function brightnessOf(file: string): Promise<number> {
  // Shrunk to a single grey pixel, a picture leaves exactly one byte, so the first byte is the
  // brightness of the first picture, from 0 to 255.
  const { stdout } = await runFfmpeg([
    '-i',
    file,
    '-vf',
    'scale=1:1',
    '-f',
    'rawvideo',
    '-pix_fmt',
    'gray',
    '-',
  ]);
  return stdout[0]!;
}

/** Decibels of the second after `start`. */
async function loudnessOf(file: string, start: number): Promise<number> {
  const stretch = ['-ss', String(start), '-t', '1', '-i', file];
  const { stdout } = await runFfmpeg([...stretch, '-vn', '-ac', '1', '-f', 's16le', '-']);
  // A Buffer may lie at an odd offset inside a larger block of memory, which Int16Array would
  // refuse or read from the wrong place. The copy has a block of its own that begins at 0.
  const samples = new Int16Array(new Uint8Array(stdout).buffer);
  // The loudest sample counts, not the average. The floor of 1 keeps the logarithm finite: silence
  // gives 20 · log10(1/32768), about -90 dB, well below the -60 dB that the test of joined films
  // takes for sound.
  return 20 * Math.log10(Math.max(1, ...samples.map(Math.abs)) / 32_768);
}

let film: string;
beforeAll(async () => {
  // The apostrophe is there on purpose: joining this film works only if the concat list escapes
  // it.
  film = await makeFilm("it's.mp4");
});

test('ffmpeg is looked for in our own folders, then where the system keeps it', () => {
  const own = join('/app/resources', 'ffmpeg', 'bin', 'ffmpeg');
  const list = (
    tool: 'ffmpeg' | 'ffprobe',
    platform: NodeJS.Platform,
    exists: (path: string) => boolean = () => false,
  ) => listFfmpegCandidates(tool, platform, 'arm64', exists, '/app/resources', '/w');
  // Only folders of our own are checked for existence. The one below `/w` is missing from the list
  // because `exists` denies it, while the system's paths are listed although it denies them too.
  expect(list('ffmpeg', 'linux', (path) => path === own)).toEqual([
    own,
    '/usr/bin/ffmpeg',
    '/usr/local/bin/ffmpeg',
    'ffmpeg',
  ]);
  expect(list('ffprobe', 'darwin', () => true)[1]).toBe('/w/vendor/ffmpeg/darwin-arm64/bin/ffprobe');
  // With nothing found the bare name still comes last, so that the system's search path can
  // decide.
  expect(list('ffprobe', 'win32').at(-1)).toBe('ffprobe.exe');
  expect(isAppFfmpegPath('C:\\App\\Resources\\ffmpeg\\bin\\ffmpeg.exe')).toBe(true);
  expect(isAppFfmpegPath('/usr/bin/ffmpeg')).toBe(false);
  // Many tasks may begin at once.
  expect(verifyFfmpegBinaries()).toBe(verifyFfmpegBinaries());
});

// "0/0" divides to NaN and "abc" is NaN from the start; both must become 0, because a NaN would
// make every later comparison of rates false.
test.each([
  ['30000/1001', 29.97],
  ['25', 25],
  ['0/0', 0],
  ['abc', 0],
  ['', 0],
])('frame rate "%s"', (text, rate) => expect(parseFrameRate(text)).toBeCloseTo(rate, 2));

// Side data is negated and brought into 0 to 359: 90 becomes -90 + 360 = 270. In the third row
// both sources are present and the side data wins over the tag.
test.each([
  [{ side_data_list: [{}, { rotation: -90 }] }, 90],
  [{ side_data_list: [{ rotation: 90 }] }, 270],
  [{ side_data_list: [{ rotation: -180 }], tags: { rotate: '90' } }, 180],
  [{ tags: { rotate: '270' } }, 270],
  [{ side_data_list: [{ rotation: 0 }] }, 0],
  [undefined, 0],
])('a phone video %j is turned by %i', (stream, rotation) => expect(rotationOf(stream)).toBe(rotation));

test('a segment may be a little longer than its limit, and never short', () => {
  const accepted = [10.15, 10.16, 0.99, 1].filter((length) => isTrimDurationWithinLimit(length, 10));
  expect(accepted).toEqual([10.15, 1]);
});

test('a frame is the one shown at its time; behind the end there is none', async () => {
  const long = await makeFilm('long.mp4', { seconds: 12, sound: false });
  const [early, late] = [await extractFrame(long, 1, at('a.png')), await extractFrame(long, 11, at('b.png'))];
  // Ten pictures a second, each two of 219 steps brighter.
  const pictures = (((await brightnessOf(late)) - (await brightnessOf(early))) / 255) * (219 / 2);
  // At 1 s stands picture 10 with luma 20, at 11 s picture 110 with luma 220. Both lie within the
  // video range of 16 to 235, so nothing is clipped: 200 steps spread to about 233 of 255, which
  // the formula turns back into 100 pictures.
  expect(Math.round(pictures)).toBe(100);
  await expect(extractFrame(long, 20, at('none.png'))).rejects.toThrow('FFmpeg command failed');
  // Neither the asked-for file nor a hidden one may remain: `writeWithFfmpeg` works under a name
  // that begins with a dot and removes it on failure.
  expect(readdirSync(folder).filter((name) => /none|^\./.test(name))).toEqual([]);
});

/** White until the change, then black; its brightness tells on which side of it a picture lies. */
async function makeSlides(name: string, change: number, seconds: number, stored = '1') {
  const slides = `color=white:s=160x90:r=25:d=${change}[a];color=black:s=160x90:r=25:d=${seconds - change}[b]`;
  const sound = `sine=frequency=440:duration=${seconds}`;
  const graph = `${slides};[a][b]concat,select='${stored}'[v];${sound}[s]`;
  // Without `vfr` the gaps that `select` leaves could be filled with repeated pictures. Without
  // B-frames the pictures are stored in the order in which they are shown.
  await runFfmpeg([
    '-filter_complex',
    graph,
    '-map',
    '[v]',
    '-map',
    '[s]',
    '-fps_mode',
    'vfr',
    '-bf',
    '0',
    at(name),
  ]);
  return at(name);
}

test('a still before a cut shows the shot before it, and one at the very end is there', async () => {
  const slides = await makeSlides('slides.mp4', 4, 6);
  const last = await getLastPictureTime(slides);
  const found = [];
  // At 25 pictures a second one begins every 0.04 s. Thus 3.97 and 3.99 still belong to the white
  // one of 3.96, 4 and 4.01 to the first black one, and 5.999 to the last, which begins at 5.96.
  for (const time of [3.97, 3.99, 4, 4.01, last!, 5.999]) {
    found.push((await brightnessOf(await extractFrame(slides, time, at('still.png')))) > 128);
  }
  expect(last).toBeCloseTo(5.96, 3);
  expect(found).toEqual([true, true, false, false, false, false]);
});

// Not all of them tell how many pictures they hold.
test.each(['screen.mov', 'screen.webm'])(
  'a stretch of %s begins with the slide that was shown then',
  async (name) => {
    // After the first ones a picture is stored only where something changes, at 4 s, and the last one.
    const slides = await makeSlides('slides.mov', 4, 8, 'lt(n,3)+eq(n,100)+eq(n,199)');
    // Stored are pictures 0, 1, 2, 100 and 199, that is up to 0.08 s, then at 4 s and 7.96 s. A
    // cut at 2 s falls into the long gap, where no picture begins.
    await runFfmpeg(['-i', slides, '-fps_mode', 'vfr', at(name)]);
    await trimVideoAccurate(at(name), at('talk.mp4'), 2, 4);
    const { duration } = await getVideoInfo(at('talk.mp4'));
    expect(duration).toBeCloseTo(4, 1);
    const seen = [];
    // The stretch runs from 2 s to 6 s of the source, so the change at 4 s must appear 2 s into
    // it. The first still would be black if the cut began with the next stored picture.
    for (const time of [0, 1.9, 2.1, 3.9]) {
      seen.push((await brightnessOf(await extractFrame(at('talk.mp4'), time, at('still.png')))) > 128);
    }
    expect(seen).toEqual([true, true, false, false]);
  },
);

test('odd sizes become films too', async () => {
  // MJPEG can store 85x47, but H.264 with halved colour planes needs even sides, so both are
  // rounded up to 86x48.
  await runFfmpeg(['-f', 'lavfi', '-i', 'testsrc=size=85x47:duration=2', '-c:v', 'mjpeg', at('odd.avi')]);
  await trimVideoAccurate(at('odd.avi'), at('cut.mp4'), 0.5, 1);
  expect(await getVideoInfo(at('cut.mp4'))).toMatchObject({ width: 86, height: 48, duration: 1 });
  await resizeVideo(film, at('resized.mp4'), 85, 47);
  expect(await getVideoInfo(at('resized.mp4'))).toMatchObject({ width: 86, height: 48 });
  expect(await getDuration(await extractWavSegment(film, 1, 0.5, at('part.wav')))).toBeCloseTo(0.5, 1);
});

test('films are joined as they are when they are alike, else at the size of the first with their sound', async () => {
  await expect(concatVideos([], at('x.mp4'))).rejects.toThrow('NO_SEGMENT_OUTPUTS');
  expect(await concatVideos([film], at('one.mp4'))).toBe('single');
  // A single input may not simply be copied when the ending asks for another container: the result
  // must really be Matroska.
  await concatVideos([film], at('one.mkv'));
  expect((await probeMedia(at('one.mkv'))).format.format_name).toContain('matroska');
  expect(await concatVideos([film, film], at('alike.mp4'))).toBe('copy');
  // The same in all that a user can tell, but coded in another way: players would go on decoding in the first one.
  await runFfmpeg(['-i', film, '-c:a', 'copy', '-preset', 'ultrafast', at('coded.mp4')]);
  // Size, rate and codec names agree here, so the difference has to be found in the decoder's
  // setup data, of which `probeMedia` requests a checksum.
  expect(await concatVideos([film, at('coded.mp4')], at('recoded.mp4'))).toBe('filter');
  const small = await makeFilm('small.mp4', { size: '64x64', rate: 12 });
  expect(await concatVideos([film, small], at('mixed.mp4'))).toBe('filter');
  const silent = await makeFilm('silent.mp4', { sound: false });
  expect(await concatVideos([film, silent], at('half.mp4'))).toBe('filter');
  expect(await concatVideos([silent, film], at('later.mp4'))).toBe('filter');
  expect(await concatVideos([silent, silent], at('mute.mp4'))).toBe('copy');
  // Its length is a guess: with times made of it, a part of the later pieces was lost.
  await runFfmpeg(['-i', film, '-vn', at('plain.aac')]);
  expect(await concatVideos([at('plain.aac'), at('plain.aac')], at('plain.aac.aac'))).toBe('filter');

  // Two films of 2 s make 4 s, at the size of the first even where the second is 64x64. A silent
  // film beside one with sound still yields a sound track, but two silent ones get none.
  for (const [name, tracks] of [
    ['alike.mp4', 'video audio'],
    ['mixed.mp4', 'video audio'],
    ['half.mp4', 'video audio'],
    ['later.mp4', 'video audio'],
    ['mute.mp4', 'video'],
  ] as const) {
    const { width, height, duration } = await getVideoInfo(at(name));
    expect([width, height, Math.round(duration)], name).toEqual([160, 90, 4]);
    expect((await probeMedia(at(name))).streams.map(({ codec_type }) => codec_type).join(' ')).toBe(tracks);
  }
  // Each sound is heard with its own film.
  const soundsOf = (name: string) =>
    Promise.all([0.5, 2.5].map((start) => loudnessOf(at(name), start))).then((volumes) =>
      volumes.map((v) => v > -60),
    );
  // The measured seconds, 0.5 to 1.5 and 2.5 to 3.5, lie well inside the first and the second
  // film, away from the joint at 2 s.
  expect(await soundsOf('half.mp4')).toEqual([true, false]);
  expect(await soundsOf('later.mp4')).toEqual([false, true]);
  // Inside single quotes nothing can be escaped, so the quote is closed, an escaped apostrophe is
  // written and the quote is opened again.
  expect(buildConcatList([film])).toBe(`file '${folder}/it'\\''s.mp4'`);
});

test.each(['mp4', 'm4a', 'mp3', 'opus', 'wav'])('joined %s pieces keep their times', async (ending) => {
  // A beep of 0.05 s and about 1000 Hz at the start of each second marks the time within the
  // sound.
  const beep = "aevalsrc='if(lt(mod(t,1),0.05),sin(6283*t),0)':s=48000:d=";
  const isFilm = ending === 'mp4';
  const picture = ['-f', 'lavfi', '-i', 'color=black:s=64x64:r=25:d=2'];
  // In films a sound may end before the pictures.
  const sound = ['-f', 'lavfi', '-i', `${beep}${isFilm ? 1.63 : 2}`];
  const piece = at(`piece.${ending}`);
  await runFfmpeg([...(isFilm ? picture : []), ...sound, piece]);
  const joined = at(`pieces.${ending}`);
  // Twelve pieces let small errors add up: 2 ms lost at each of the 11 joints would put the last
  // piece 22 ms off, beyond the limit below.
  await concatVideos(Array(12).fill(piece), joined);

  const plain = ['-vn', '-ac', '1', '-ar', '48000', '-f', 's16le', '-'];
  const { stdout } = await runFfmpeg(['-i', joined, ...plain]);
  const samples = new Int16Array(new Uint8Array(stdout).buffer);
  // The search runs from a quarter of a second before the expected beep to half a second after it.
  // For second 5 it begins at sample 228,000; if no beep is found, the -1 gives about 4.75 s,
  // which fails the limit.
  const beeps = Array.from({ length: 24 }, (_, second) => {
    const from = Math.max(0, second * 48_000 - 12_000);
    return (
      (from + samples.subarray(from, from + 36_000).findIndex((level) => Math.abs(level) > 6000)) / 48_000
    );
  });
  const furthest = Math.max(...beeps.map((time, second) => Math.abs(time - second)));
  expect(furthest).toBeLessThan(0.02);
});

// Only there a file stands for a full disk.
test.runIf(process.platform === 'linux')(
  'a sound whose end found no room is not taken for whole',
  async () => {
    // Writing to `/dev/full` fails for lack of room. `start` searches the error text for this even
    // when ffmpeg itself reports success. The format is named because the path has no ending to
    // choose it by.
    const sound = ['-f', 'lavfi', '-i', 'sine=duration=1', '-f', 'mp3'];
    await expect(runFfmpeg([...sound, '/dev/full'])).rejects.toMatchObject({ code: 'ENOSPC' });
  },
);

test('what is still being written ends with the program, and leaves nothing', async () => {
  const program = at('program.ts');
  // The source has no end and `-re` reads it at its natural speed, so ffmpeg is surely still
  // writing when the program quits.
  const endless = JSON.stringify(['-re', '-f', 'lavfi', '-i', 'color=black', '-c:v', 'mjpeg']);
  const output = at('quit/film.avi');
  // This needs a process of its own, as the cleanup hangs on its `exit` event. It quits as soon as
  // the unfinished file appears, and code 7 tells this planned end from a crash.
  writeFileSync(
    program,
    `import { existsSync, readdirSync } from 'node:fs';
    import { writeWithFfmpeg } from ${JSON.stringify(join(import.meta.dirname, 'runFfmpeg.ts'))};
    void writeWithFfmpeg(${endless}, ${JSON.stringify(output)});
    setInterval(() => {
      const folder = ${JSON.stringify(at('quit'))};
      if (existsSync(folder) && readdirSync(folder).length > 0) process.exit(7);
    }, 50);`,
  );
  const child = spawn(process.execPath, ['--import', 'tsx', program], { stdio: 'inherit' });
  expect(await once(child, 'exit')).toEqual([7, null]);
  // The unfinished path stands in ffmpeg's command line, so searching for the folder finds it.
  // Killing only sends a signal, hence the polling until the process is gone.
  const alive = () => spawnSync('pgrep', ['-f', at('quit')]).stdout.toString();
  await expect.poll(alive).toBe('');
  expect(readdirSync(at('quit'))).toEqual([]);
});

test('a recording that is stopped can be played', async () => {
  const show = await makeFilm('show.mp4', { seconds: 12 });
  const { stdout: stream } = await runFfmpeg(['-i', show, '-c', 'copy', '-f', 'flv', '-']);
  const server = await broadcast(stream);
  const stop = new AbortController();
  const output = at('live/room.mp4');
  const recording = recordLiveStream({ flvUrl: server.url, outputPath: output, signal: stop.signal });
  // The expectation is attached before the abort, so that the rejection finds a handler when it
  // comes.
  const isStopped = expect(recording).rejects.toThrow('Cancelled');
  // What has come stays whole, also when the power fails in the next moment or the disk is full.
  const recorded = async () => (existsSync(output) ? getDuration(output).catch(() => 0) : 0);
  // Until the first piece is written the file is absent or unreadable, and both count as 0. A
  // length above 0 proves that it can be read while the recording still runs.
  await expect.poll(recorded).toBeGreaterThan(0);
  stop.abort();
  await isStopped;
  // The rejection comes before ffmpeg has closed the file, so its end must be awaited before the
  // file is judged.
  await recordingsClosed();
  expect(await getDuration(output)).toBeGreaterThan(0);
  server.close();

  // A `file:` address must fail by the protocol list, although the file exists and holds a proper
  // stream. The timeout keeps a recording that starts after all from running on.
  const secret = at('secret.flv');
  writeFileSync(secret, stream);
  const local = recordLiveStream({
    flvUrl: `file:${secret}`,
    outputPath: output,
    signal: AbortSignal.timeout(9e3),
  });
  await expect(local).rejects.toThrow(/ffmpeg exited with code 1: .*whitelist/s);
});

// Windows renames no file that is open, and this one is on its way to its place.
test.runIf(process.platform === 'linux')('a picture that was looked at is closed again', async () => {
  const picture = at('sea.webp');
  await sharp({ create: { width: 640, height: 360, channels: 3, background: 'teal' } }).toFile(picture);
  await checkMedium(picture, 'image');
  // On Linux each entry here is a link to what this process holds open, so a descriptor that was
  // left behind would show the picture's path.
  const open = readdirSync('/proc/self/fd').map((number) => {
    try {
      return readlinkSync(`/proc/self/fd/${number}`);
    } catch {
      return ''; // that of the listing itself
    }
  });
  expect(open).not.toContain(picture);
});

test('a drawing under the name of a picture becomes one, and few bytes with too many pixels are none', async () => {
  const drawing = at('drawing.png');
  writeFileSync(drawing, '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="30"></svg>');
  await checkMedium(drawing, 'image');
  expect(await sharp(drawing).metadata()).toMatchObject({ format: 'png', width: 40, height: 30 });

  // 17,000 x 17,000 are 289 million pixels, more than the roughly 268 million that sharp reads by
  // default, yet one even colour packs into a small file. To create it the limit must be lifted.
  const bomb = at('bomb.png');
  const pixels = { width: 17_000, height: 17_000, channels: 3, background: 'red' } as const;
  await sharp({ create: pixels, limitInputPixels: false }).png({ compressionLevel: 9 }).toFile(bomb);
  await expect(checkMedium(bomb, 'image')).rejects.toThrow('pixel limit');
});

test.each<[string, (sound: Buffer) => Buffer, 'audio' | 'video', RegExp | undefined]>([
  ['a whole sound', (sound) => sound, 'audio', undefined],
  ['half a sound', (sound) => sound.subarray(0, sound.length / 2), 'audio', /a part of it is missing/],
  ['a sound that was sent while it was made', endless, 'audio', undefined],
  ['a sound in place of a film', (sound) => sound, 'video', /No film/],
])('%s', async (name, change, medium, refusal) => {
  const file = at(`${name}.wav`);
  writeFileSync(file, change(tone(1)));
  const check = checkMedium(file, medium);
  await (refusal ? expect(check).rejects.toThrow(refusal) : check);
});

/**
 * Bytes 4 to 7 of a WAV file hold the size of all that follows. A writer that cannot know it yet
 * puts the highest number there, which must not be read as missing data. The given buffer itself
 * is changed.
 */
function endless(sound: Buffer): Buffer {
  sound.writeUInt32LE(0xffffffff, 4);
  return sound;
}

test('a playlist with the name of a film leads to no other file', async () => {
  // FFmpeg recognises formats by content, not by ending. Both lists name a film that exists, so
  // opening them would succeed if they were not refused.
  const traps = {
    'concat.mp4': `ffconcat version 1.0\nfile '${film}'`,
    'hls.mp4': `#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXTINF:2,\n${film}\n#EXT-X-ENDLIST`,
  };
  for (const [name, text] of Object.entries(traps)) {
    writeFileSync(at(name), text);
    await expect(getDuration(at(name))).rejects.toThrow('This is no picture, sound or film');
    await expect(extractFrame(at(name), 0, at('stolen.png'))).rejects.toThrow(
      'This is no picture, sound or film',
    );
    // Not as one of those that are joined either.
    await expect(concatVideos([film, at(name)], at('joined.mp4'))).rejects.toThrow();
  }
  expect(existsSync(at('stolen.png'))).toBe(false);
});

/** An even orange, as a phone writes it: the numbers stand for the same light in each of the three ways. */
const ORANGE = { bt709: '0xB05030', 'arib-std-b67': '0x865134', smpte2084: '0x735842' };

test.each(Object.keys(ORANGE) as (keyof typeof ORANGE)[])(
  'stills of a film in %s have its colours, whatever their format',
  async (light) => {
    const matrix = light === 'bt709' ? 'bt709' : 'bt2020nc';
    // The `scale` filter and the stream's tag name the same matrix differently: `bt2020` here,
    // `bt2020nc` there.
    const scale = `scale=out_color_matrix=${matrix === 'bt709' ? matrix : 'bt2020'}:out_range=tv`;
    // This only labels the pictures and leaves their values alone. As FFV1 is lossless, a wrong
    // colour in the still comes from its extraction.
    const tags = `setparams=color_trc=${light}:colorspace=${matrix}:range=tv`;
    const encoding = ['-c:v', 'ffv1', '-color_trc', light, '-colorspace', matrix];
    const film = at(`${light}.mkv`);
    const source = `color=${ORANGE[light]}:s=1280x720:r=5:d=1,format=gbrp`;
    await runFfmpeg([
      '-f',
      'lavfi',
      '-i',
      source,
      '-vf',
      `${scale},format=yuv420p10le,${tags}`,
      ...encoding,
      film,
    ]);
    for (const still of ['still.jpg', 'still.png']) {
      const { data } = await sharp(await extractFrame(film, 0.5, at(still)))
        .raw()
        .toBuffer({ resolveWithObject: true });
      const [red = 0, green = 0, blue = 0] = data;
      // 176, 80 and 48 are 0xB0, 0x50 and 0x30, the bt709 orange. The stills of the two HDR films
      // must arrive at it too, though their stored numbers differ.
      const furthest = Math.max(Math.abs(red - 176), Math.abs(green - 80), Math.abs(blue - 48));
      expect(furthest, `${still}: ${red}/${green}/${blue}`).toBeLessThan(5);
    }
  },
);

test('stills of an HD film that names no colours have those that players show', async () => {
  // The colours are converted with bt709, but the file doesn't say so. Read with the matrix of SD
  // films, green would come out near 204 instead of 191, beyond the tolerance of 10.
  const yellow = 'color=0xBFBF00:s=1280x720:r=5:d=1,format=gbrp,scale=out_color_matrix=bt709,format=yuv420p';
  const film = at('untagged.mp4');
  await runFfmpeg(['-f', 'lavfi', '-i', yellow, '-x264-params', 'colormatrix=undef', film]);
  for (const still of ['still.jpg', 'still.png']) {
    const { data } = await sharp(await extractFrame(film, 0, at(still)))
      .raw()
      .toBuffer({ resolveWithObject: true });
    const [red = 0, green = 0, blue = 0] = data;
    const furthest = Math.max(Math.abs(red - 191), Math.abs(green - 191), blue);
    expect(furthest, `${still}: ${red}/${green}/${blue}`).toBeLessThan(10);
  }
});
