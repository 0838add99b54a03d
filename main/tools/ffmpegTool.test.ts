import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import sharp from 'sharp';
import { beforeAll, expect, test } from 'vitest';
import { callTool } from '../../tests/callTool';
import { clip, tone } from '../../tests/doubles';
import { makeProject, putFile, useFreshHome } from '../../tests/projects';
import { FfmpegService, probeMedia, runFfmpeg } from '../media';
import { getProjectDir } from '../projects';
import { createFfmpegTool } from './ffmpegTool';

const SUBTITLES = '1\n00:00:00,000 --> 00:00:02,000\nHELLO\n';
const at = (path: string) => join(getProjectDir('p1'), path);
const ffmpeg = (action: string, fields: object) =>
  callTool(createFfmpegTool(), { action, projectId: 'p1', inputPath: 'a.mp4', ...fields });

beforeAll(async () => {
  useFreshHome();
  await makeProject();
  putFile('p1', 'a.mp4', clip);
  await runFfmpeg(['-i', at('a.mp4'), '-an', '-c', 'copy', at('mute.mp4')]);
  await runFfmpeg(['-i', at('a.mp4'), '-c:v', 'copy', '-c:a', 'pcm_s16le', at('camera.mov')]);
  putFile('p1', 'a.wav', tone(1));
  putFile('p1', "it's: [a], b;c.srt", SUBTITLES);
});

/** Codecs, frame and seconds of a file. */
async function look(file: string) {
  const { streams } = await probeMedia(at(file));
  const { width, height, duration } = await new FfmpegService().getVideoInfo(at(file));
  return [streams.map(({ codec_name }) => codec_name).join(), `${width}x${height}`, Math.round(duration)];
}

// The clip lasts two seconds, is 160x90 in size and has sound.
test.each([
  ['convert', { outputPath: 'made/here/o.mp3' }, ['mp3', '0x0', 2]],
  ['convert', { outputPath: 'o.webm', crf: 40 }, ['vp9,opus', '160x90', 2]],
  ['resize', { outputPath: 'r1.mp4', width: 101 }, ['h264,aac', '102x56', 2]],
  ['resize', { outputPath: 'r2.mp4', width: 101, height: 101, pad: true }, ['h264,aac', '102x102', 2]],
  ['resize', { outputPath: 'r.png', width: 101, height: 57 }, ['png', '101x57', 0]],
  ['extract_audio', { outputPath: 'e.wav' }, ['pcm_s16le', '0x0', 2]],
  ['trim', { outputPath: 't.mp4', start: '0.5', end: '1.5', reEncode: true }, ['h264,aac', '160x90', 1]],
  ['trim', { outputPath: 'copy.mp4', start: '0.5', duration: '1' }, ['h264,aac', '160x90', 1]],
  // Only MP4 and MOV can hide what a copy has before its start.
  ['trim', { outputPath: 'late.mkv', start: '1', duration: '1' }, ['h264,aac', '160x90', 1]],
  ['trim', { outputPath: 'first.webm', start: '0', duration: '1' }, ['vp9,opus', '160x90', 1]],
  ['trim', { outputPath: 'heard.wav', start: '1', duration: '1' }, ['pcm_s16le', '0x0', 1]],
  // MP4 holds no plain samples.
  [
    'trim',
    { inputPath: 'camera.mov', outputPath: 'pcm.mp4', start: '0', duration: '1' },
    ['h264,aac', '160x90', 1],
  ],
  ['rotate', { inputPath: 'camera.mov', outputPath: 'turned.mp4' }, ['h264,aac', '90x160', 2]],
  ['resize', { inputPath: 'camera.mov', outputPath: 's.mov', width: 80 }, ['h264,pcm_s16le', '80x46', 2]],
  ['speed', { outputPath: 's.mp4', factor: 0.25 }, ['h264,aac', '160x90', 8]],
  ['rotate', { outputPath: 'ro.mp4' }, ['h264,aac', '90x160', 2]],
  ['platform_optimize', { outputPath: 'tw.mp4', platform: 'twitter' }, ['h264,aac', '1280x720', 2]],
  ['thumbnail', { outputPath: 'th.jpg', width: 81 }, ['mjpeg', '81x46', 0]],
  ['gif', { outputPath: 'g.gif', width: 81, highQuality: true, start: '1' }, ['gif', '81x46', 1]],
  ['add_audio', { outputPath: 'aa.mp4', audioPath: 'a.wav' }, ['h264,aac', '160x90', 1]],
  [
    'add_audio',
    { inputPath: 'mute.mp4', outputPath: 'am.mp4', audioPath: 'a.wav', replace: false },
    ['h264,aac', '160x90', 2],
  ],
  [
    'mix_audio',
    { outputPath: 'm.m4a', inputPaths: ['a.wav', 'a.mp4'], weights: [1, 0.5] },
    ['aac', '0x0', 1],
  ],
  ['concat', { outputPath: 'c.mp4', inputPaths: ['a.mp4', 'a.mp4'] }, ['h264,aac', '160x90', 4]],
  ['concat', { outputPath: 'c.mp3', inputPaths: ['a.wav', 'a.wav'], reEncode: true }, ['mp3', '0x0', 2]],
])('%s with %j', async (action, fields, expected) => {
  expect(await ffmpeg(action, fields)).toMatchObject({ success: true, outputPath: fields.outputPath });
  const [codecs, frame, seconds] = await look(fields.outputPath);
  expect([codecs, frame]).toEqual(expected.slice(0, 2));
  expect(Math.abs(Number(seconds) - Number(expected[2]))).toBeLessThanOrEqual(expected[2] === 8 ? 1 : 0);
});

test('subtitles go in and come out again', async () => {
  const subtitlePath = "it's: [a], b;c.srt";
  expect(await ffmpeg('subtitle', { mode: 'soft', subtitlePath, outputPath: 'soft.mp4' })).toMatchObject({
    message: '字幕处理完成 (soft): a.mp4 → soft.mp4',
  });
  await ffmpeg('subtitle', { mode: 'extract', inputPath: 'soft.mp4', outputPath: 'out.srt' });
  expect(readFileSync(at('out.srt'), 'utf8')).toContain('HELLO');

  // The next language comes beside it.
  await ffmpeg('subtitle', { mode: 'soft', subtitlePath, inputPath: 'soft.mp4', outputPath: 'two.mp4' });
  expect((await look('two.mp4'))[0]).toBe('h264,aac,mov_text,mov_text');

  expect(await ffmpeg('subtitle', { mode: 'burn', subtitlePath, outputPath: 'burnt.mp4' })).toMatchObject({
    success: true,
  });
  const difference = ['-lavfi', 'blend=all_mode=difference', '-frames:v', '1', '-f', 'rawvideo', '-'];
  const { stdout } = await runFfmpeg(['-i', at('a.mp4'), '-i', at('burnt.mp4'), ...difference]);
  expect(Math.max(...stdout.subarray(0, 160 * 90))).toBeGreaterThan(100);
});

test('music is as loud beside a voice as it is wished for, and the voice stays as it is', async () => {
  await runFfmpeg([
    '-i',
    at('mute.mp4'),
    '-f',
    'lavfi',
    '-i',
    'aevalsrc=0.5:d=2',
    '-c:v',
    'copy',
    at('v.mov'),
  ]);
  await runFfmpeg(['-f', 'lavfi', '-i', 'aevalsrc=0.5:d=2', at('music.wav')]);
  const call = { inputPath: 'v.mov', audioPath: 'music.wav', replace: false, volume: 0.2 };
  await ffmpeg('add_audio', { ...call, outputPath: 'both.mov' });
  const plain = ['-vn', '-ac', '1', '-f', 'f32le', '-'];
  const { stdout } = await runFfmpeg(['-ss', '1', '-i', at('both.mov'), ...plain]);
  expect(stdout.readFloatLE(4 * 1000)).toBeCloseTo(0.6, 1);
});

test('an upright photo is upright', async () => {
  const lying = sharp({ create: { width: 40, height: 30, channels: 3, background: 'teal' } });
  putFile('p1', 'phone.jpg', await lying.withMetadata({ orientation: 6 }).jpeg().toBuffer());
  expect(await ffmpeg('analyze', { inputPath: 'phone.jpg' })).toMatchObject({
    info: { streams: [{ resolution: '30x40' }] },
  });
});

const TIMES = '1\n00:00:00,000 --> 00:00:02,000\n';
test.each([
  ['GBK', Buffer.from(`${TIMES}\xb5\xc6\xcb\xfe\n`, 'latin1')],
  ['UTF-16', Buffer.from(`\uFEFF${TIMES}灯塔\n`, 'utf16le')],
])('Chinese subtitles in %s are not lost', async (_, subtitles) => {
  putFile('p1', 'old.srt', subtitles);
  await ffmpeg('subtitle', { mode: 'soft', subtitlePath: 'old.srt', outputPath: 'old.mp4' });
  await ffmpeg('subtitle', { mode: 'extract', inputPath: 'old.mp4', outputPath: 'out.srt' });
  expect(readFileSync(at('out.srt'), 'utf8')).toContain('灯塔');
});

test('a file is described, and only that needs no approval', async () => {
  expect(await ffmpeg('analyze', {})).toMatchObject({
    success: true,
    durationFormatted: '0:02',
    info: {
      file: 'a.mp4',
      streams: [{ type: 'video', codec: 'h264', resolution: '160x90' }, { type: 'audio' }],
    },
    message: '分析完成: a.mp4',
  });
  const { requireApproval } = createFfmpegTool();
  const asks = (action: string) => (requireApproval as (input: object) => boolean)({ action });
  expect([asks('analyze'), asks('thumbnail')]).toEqual([false, true]);
});

test.each([
  ['analyze', { inputPath: 'gone.mp4' }, '文件不存在: gone.mp4'],
  ['trim', { outputPath: 'x.mp4' }, 'trim 失败: 缺少参数 start'],
  ['trim', { outputPath: 'x.mp4', start: '0:02:00' }, 'trim 失败: start 0:02:00 在文件结尾'],
  ['gif', { outputPath: 'x.gif', start: '100' }, 'gif 失败: FFmpeg command failed'],
  ['convert', { outputPath: '../p2/x.mp4' }, 'convert 失败: Path traversal detected'],
  ['subtitle', { outputPath: 'plan/Project.json' }, 'subtitle 失败: project.json'],
])('%s with %j is refused and leaves nothing', async (action, fields, message) => {
  const before = readdirSync(getProjectDir('p1'));
  expect(await ffmpeg(action, fields)).toEqual({ success: false, message: expect.stringContaining(message) });
  expect(readdirSync(getProjectDir('p1'))).toEqual(before);
  expect(existsSync(at('../p2'))).toBe(false);
});
