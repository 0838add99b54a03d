import { isUtf8 } from 'node:buffer';
import { readFile, writeFile } from 'node:fs/promises';
import { extname, join } from 'node:path';
import { decodeText } from '../../../common/encoding';
import { readRegularFile } from '../../../platform/files';
import { LIMITER } from '../../../platform/media';
import { inScratchFolder } from '../../folders';
import {
  cutExactly,
  encodersFor,
  type FfmpegOptions,
  FfmpegService,
  hasSparsePictures,
  isFilm,
  isSound,
  letterbox,
  probeMedia,
  runFfmpeg,
  SHOWN_AT_START,
  soundEncoder,
  soundOf,
  stillColours,
  takesSound,
  videoFilter,
  WITHOUT_GAPS,
} from '../../media';
import type { FfmpegAction, FfmpegInput } from './ffmpegInput';
import { layOutSubtitles } from './layOutSubtitles';

type Field = keyof FfmpegInput;

/** The files of a call, as absolute paths; those that the operation needs are there. */
export interface CallFiles {
  input: string;
  inputs: string[];
  audio: string;
  subtitle: string;
  output: string;
}

export interface Operation {
  /** For the model. */
  does: string;
  /** What a call must name. */
  needs: Field[] | ((call: FfmpegInput) => Field[]);
  unit: 'KB' | 'MB';
  /** Makes the output; `write` runs ffmpeg with these arguments and the output as the last one. */
  make(call: FfmpegInput, files: CallFiles, write: Write, options: FfmpegOptions): Promise<unknown>;
  /** Tells the model what was done. `bytes` are the sizes of the first input and of the output. */
  done(call: FfmpegInput, bytes: [input: number, output: number]): string;
}

/** `output` is the call's own when absent. */
export type Write = (args: string[], output?: string) => Promise<unknown>;

const FROM_ONE: Field[] = ['inputPath', 'outputPath'];
const wayOf = ({ inputPath, outputPath }: FfmpegInput) => `${inputPath} → ${outputPath}`;
const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(1);

export const OPERATIONS: Record<Exclude<FfmpegAction, 'analyze'>, Operation> = {
  convert: {
    does: '格式转换（MP4/WebM/MOV/MP3/M4A/WAV 等）',
    needs: FROM_ONE,
    unit: 'MB',
    async make(call, { input, output }, write) {
      const filter =
        call.videoCodec === 'copy' ? [] : videoFilter(output, ...(await stillColours(input, output)));
      const timed = isSound(output) && call.audioCodec !== 'copy' ? await keepTimes(input) : [];
      return write(['-i', input, ...filter, ...timed, ...encodersFor(output, call)]);
    },
    done: (call) => `格式转换完成: ${wayOf(call)}`,
  },

  resize: {
    does: '分辨率缩放，支持等比缩放和 padding 填充',
    needs: FROM_ONE,
    unit: 'MB',
    async make({ width = -1, height = -1, pad }, { input, output }, write) {
      const [hasWidth, hasHeight] = [width > 0, height > 0];
      if (!hasWidth && !hasHeight) throw new Error('缺少参数 width 或 height');
      // The side that follows from the other one becomes even.
      const plain = `scale=${hasWidth ? width : -2}:${hasHeight ? height : -2}`;
      const filter = pad && hasWidth && hasHeight ? letterbox(width, height) : plain;
      const colours = await stillColours(input, output);
      const encoding = encodersFor(output, { audioCodec: await keepSound(input, output) });
      return write(['-i', input, ...videoFilter(output, filter, ...colours), ...encoding]);
    },
    done: (call) => `分辨率调整完成: ${wayOf(call)}`,
  },

  extract_audio: {
    does: '从视频中提取音频（MP3/WAV/M4A）',
    needs: FROM_ONE,
    unit: 'KB',
    async make(call, { input }, write) {
      const codecs = {
        mp3: ['-c:a', 'libmp3lame', '-q:a', String(call.quality ?? 2)],
        wav: ['-c:a', 'pcm_s16le', '-ar', '44100', '-ac', '2'],
        m4a: ['-c:a', 'aac', '-b:a', '192k'],
      };
      return write(['-i', input, '-vn', ...(await keepTimes(input)), ...codecs[soundFormatOf(call)]]);
    },
    done: (call) => `音频提取完成: ${wayOf(call)} (.${soundFormatOf(call)})`,
  },

  trim: {
    does: '裁剪音视频片段',
    needs: [...FROM_ONE, 'start'],
    unit: 'MB',
    async make({ start, duration, end, reEncode }, { input, output }, write) {
      const facts = await probeMedia(input);
      const length = Number(facts.format.duration) || 0;
      const from = secondsOf(start!);
      // A copy would succeed, and hold nothing that a player shows.
      if (length > 0 && from >= length) throw new Error(`start ${start} 在文件结尾（${length} 秒）之后`);
      const canCopy =
        !isFilm(facts) || (takesCopy(input, output, from) && !(await hasSparsePictures(input, facts, from)));
      if (reEncode || !canCopy) {
        const to = duration ? secondsOf(duration) : end ? secondsOf(end) - from : undefined;
        return write(await cutExactly(facts, input, output, { start: from, duration: to }));
      }
      // Before the input: after it, a copy has no picture until the next one that is stored whole, often to its end.
      const stretch = ['-ss', start!, ...option('-t', duration), ...option('-to', end)];
      return write([...stretch, '-i', input, ...(await copy(input, output))]);
    },
    done({ inputPath, outputPath, start, duration, end }) {
      const stretch = duration ? `${start} +${duration}s` : end ? `${start} → ${end}` : start;
      return `裁剪完成: ${inputPath} (${stretch}) → ${outputPath}`;
    },
  },

  concat: {
    does: '拼接多个音视频文件',
    needs: ['inputPaths', 'outputPath'],
    unit: 'MB',
    make: ({ reEncode }, { inputs, output }, _, options) =>
      new FfmpegService().concatVideos(inputs, output, { ...options, reEncode }),
    done: ({ inputPaths, outputPath }) => `拼接完成: ${inputPaths?.length} 个文件 → ${outputPath}`,
  },

  compress: {
    does: '压缩文件体积',
    needs: FROM_ONE,
    unit: 'MB',
    make({ level, fastStart }, { input, output }, write) {
      const levels = {
        light: { crf: 20, preset: 'medium', audioBitrate: '128k' },
        medium: { crf: 26, preset: 'medium', audioBitrate: '96k' },
        heavy: { crf: 30, preset: 'slow', audioBitrate: '64k' },
      };
      const encoding = encodersFor(output, { ...levels[level], fastStart });
      return write(['-i', input, ...videoFilter(output), ...encoding]);
    },
    done({ inputPath, outputPath }, [before, after]) {
      const growth = Math.round((after / before - 1) * 100);
      const sizes = `${megabytes(before)}MB → ${megabytes(after)}MB, ${growth > 0 ? '+' : ''}${growth}%`;
      return `压缩完成: ${inputPath} (${sizes}) → ${outputPath}`;
    },
  },

  thumbnail: {
    does: '提取视频帧为图片',
    needs: FROM_ONE,
    unit: 'KB',
    async make({ time, width = 1280 }, { input, output }, write) {
      const colours = await stillColours(input, output);
      const filter = videoFilter(output, SHOWN_AT_START, `scale=${width}:-1`, ...colours);
      const source = ['-noaccurate_seek', '-ss', time, '-i', input];
      return write([...source, '-frames:v', '1', '-update', '1', ...filter]);
    },
    done: ({ inputPath, outputPath, time }) => `缩略图提取完成: ${inputPath} @ ${time} → ${outputPath}`,
  },

  gif: {
    does: '视频片段转 GIF',
    needs: FROM_ONE,
    unit: 'KB',
    async make({ start, duration = '5', fps, width = 480, highQuality }, { input, output }, write) {
      // As for a still, it begins with what is shown then.
      const source = ['-noaccurate_seek', ...option('-ss', start), '-i', input];
      const stretch = `fps=${fps}:start_time=0,trim=duration=${secondsOf(duration)}`;
      const colours = await stillColours(input, output);
      const pictures = [stretch, `scale=${width}:-1:flags=lanczos`, ...colours].join(',');
      if (!highQuality) return write([...source, '-vf', pictures]);
      const palette = `${output.replace(/\.gif$/i, '')}_palette.png`;
      await write([...source, '-vf', `${pictures},palettegen`, '-update', '1'], palette);
      return write([...source, '-i', palette, '-filter_complex', `${pictures}[x];[x][1:v]paletteuse`]);
    },
    done: (call) => `GIF 生成完成: ${wayOf(call)}`,
  },

  subtitle: {
    does: '字幕处理（烧录/软字幕/提取）',
    needs: ({ mode }) => (mode === 'burn' || mode === 'soft' ? [...FROM_ONE, 'subtitlePath'] : FROM_ONE),
    unit: 'MB',
    async make({ mode }, { input, output, subtitle }, write) {
      if (mode !== 'burn' && mode !== 'soft') return write(['-i', input, '-map', '0:s:0']);
      if (mode === 'burn') {
        const encoding = encodersFor(output, { audioCodec: await keepSound(input, output) });
        return withSubtitleFilter(subtitle, (filter) =>
          write(['-i', input, ...videoFilter(output, filter), ...encoding]),
        );
      }
      const codec = { '.mkv': 'srt', '.webm': 'webvtt' }[extname(output).toLowerCase()] ?? 'mov_text';
      const { streams } = await probeMedia(input);
      // Subtitles that are stored as pictures can't be written as text.
      const present = streams.flatMap(({ codec_type, codec_name = '' }, index) =>
        codec_type === 'subtitle' && !PICTURE_SUBTITLES.includes(codec_name) ? ['-map', `0:${index}`] : [],
      );
      const tracks = ['-map', '0:V', '-map', '0:a?', ...present, '-map', '1:0'];
      return withReadableText(subtitle, async (readable) =>
        write(['-i', input, '-i', readable, ...tracks, ...(await copy(input, output)), '-c:s', codec]),
      );
    },
    done: (call) => `字幕处理完成 (${call.mode ?? 'extract'}): ${wayOf(call)}`,
  },

  speed: {
    does: '变速（加速/慢放）',
    needs: [...FROM_ONE, 'factor'],
    unit: 'MB',
    make({ factor, adjustAudio }, { input, output }, write) {
      const pictures = videoFilter(output, `setpts=PTS/${factor}`);
      const sound = adjustAudio ? ['-af', tempoFilter(factor!)] : ['-an'];
      return write(['-i', input, ...pictures, ...encodersFor(output), ...sound]);
    },
    done: (call) => `${call.factor}x 变速完成: ${wayOf(call)}`,
  },

  rotate: {
    does: '旋转画面',
    needs: FROM_ONE,
    unit: 'MB',
    async make({ degrees = '90' }, { input, output }, write) {
      const turn = { 90: 'transpose=1', 180: 'transpose=2,transpose=2', 270: 'transpose=2' }[degrees];
      const colours = await stillColours(input, output);
      const encoding = encodersFor(output, { audioCodec: await keepSound(input, output) });
      return write(['-i', input, ...videoFilter(output, turn, ...colours), ...encoding]);
    },
    done: (call) => `旋转 ${call.degrees ?? 90}° 完成: ${wayOf(call)}`,
  },

  platform_optimize: {
    does: '平台适配（YouTube/Instagram/TikTok/Twitter）',
    needs: FROM_ONE,
    unit: 'MB',
    make({ platform = 'youtube' }, { input, output }, write) {
      const { frame, longest, ...quality } = PLATFORMS[platform];
      const filter = videoFilter(output, ...(frame ? [letterbox(...frame)] : []));
      const encoding = encodersFor(output, { ...quality, preset: 'slow' });
      return write(['-i', input, ...filter, ...encoding, ...option('-t', longest)]);
    },
    done: (call) => `${call.platform ?? 'youtube'} 适配完成: ${wayOf(call)}`,
  },

  add_audio: {
    does: '替换/叠加音频轨道',
    needs: [...FROM_ONE, 'audioPath'],
    unit: 'MB',
    async make({ replace, volume, shortest }, { input, audio, output }, write) {
      const alone = (filter: string) => ['-map', '0:v:0', '-map', '1:a:0', '-af', filter];
      const hasSound = async () => soundOf(await probeMedia(input)) !== undefined;
      let tracks = [...alone(`volume=${volume}`), ...(shortest ? ['-shortest'] : [])];
      // In a silent film there is nothing to mix with: the new sound is heard alone, for as long as the film lasts.
      if (!replace && !(await hasSound())) tracks = [...alone(`volume=${volume},apad`), '-shortest'];
      else if (!replace) {
        const mix = `[0:a][new]amix=inputs=2:duration=first:normalize=0,${LIMITER}`;
        tracks = ['-filter_complex', `[1:a]volume=${volume}[new];${mix}`];
      }
      return write(['-i', input, '-i', audio, ...tracks, ...encodersFor(output, { videoCodec: 'copy' })]);
    },
    done: ({ replace, inputPath, audioPath, outputPath }) =>
      `音频${replace ? '替换' : '混合'}完成: ${inputPath} + ${audioPath} → ${outputPath}`,
  },

  mix_audio: {
    does: '混合多路音频，长度同第一个文件',
    needs: ['inputPaths', 'outputPath'],
    unit: 'KB',
    make({ weights }, { inputs, output }, write) {
      const tracks = inputs.map((_, index) => `[${index}:a]`).join('');
      const shares = weights ? `:weights=${weights.join('|')}` : '';
      const mix = `${tracks}amix=inputs=${inputs.length}:duration=first${shares}:normalize=0,${LIMITER}`;
      const encoding = encodersFor(output, { videoCodec: 'copy' });
      return write([...inputs.flatMap((input) => ['-i', input]), '-filter_complex', mix, ...encoding]);
    },
    done: ({ inputPaths, outputPath }) => `音频混合完成: ${inputPaths?.length} 路 → ${outputPath}`,
  },
};

/** Size of the frame, and the longest film in seconds, where the platform has rules for them. */
interface Platform {
  crf: number;
  audioBitrate: string;
  frame?: [width: number, height: number];
  longest?: number;
}

const PLATFORMS: Record<NonNullable<FfmpegInput['platform']>, Platform> = {
  youtube: { crf: 18, audioBitrate: '192k' },
  instagram_story: { crf: 23, audioBitrate: '128k', frame: [1080, 1920], longest: 15 },
  instagram_post: { crf: 23, audioBitrate: '128k', frame: [1080, 1080], longest: 60 },
  tiktok: { crf: 23, audioBitrate: '128k', frame: [1080, 1920], longest: 60 },
  twitter: { crf: 23, audioBitrate: '128k', frame: [1280, 720], longest: 140 },
  bilibili: { crf: 20, audioBitrate: '192k' },
};

const PICTURE_SUBTITLES = ['hdmv_pgs_subtitle', 'dvd_subtitle', 'dvb_subtitle', 'xsub'];

/**
 * Whether a stretch of a film can be taken over as it is. It begins with the last picture before its start that is stored
 * whole: only these files can hide the rest. Others may not hold such pictures at all.
 */
function takesCopy(input: string, output: string, start: number): boolean {
  if (/\.(mp4|m4v|mov)$/i.test(output)) return true;
  const isSameKind = extname(input).toLowerCase() === extname(output).toLowerCase();
  return start === 0 && (isSameKind || /\.mkv$/i.test(output));
}

/** Of "90", "1:30" and "00:01:30.5". */
const secondsOf = (time: string) => time.split(':').reduce((sum, part) => sum * 60 + Number(part), 0);

const option = (name: string, value: string | number | undefined) => (value ? [name, String(value)] : []);

/** The output's ending goes before the wish: a WAV file with MP3 inside plays nowhere. */
function soundFormatOf({ outputPath = '', format }: FfmpegInput): FfmpegInput['format'] {
  const ending = extname(outputPath).slice(1).toLowerCase();
  return ending === 'mp3' || ending === 'wav' || ending === 'm4a' ? ending : format;
}

/** One filter slows sound down to half its speed at most. */
function tempoFilter(factor: number): string {
  return factor < 0.5 ? `atempo=0.5,${tempoFilter(factor / 0.5)}` : `atempo=${factor}`;
}

/** The encoder for a sound that may stay as it is: the usual one only where the output can't hold it. */
async function keepSound(input: string, output: string): Promise<'copy' | undefined> {
  const codec = soundOf(await probeMedia(input))?.codec_name;
  return !codec || takesSound(output, codec) ? 'copy' : undefined;
}

async function copy(input: string, output: string): Promise<string[]> {
  return ['-c', 'copy', ...soundEncoder(output, { audioCodec: await keepSound(input, output) })];
}

/** In a film the sound may begin later than the pictures. A file of its own would begin with it. */
async function keepTimes(input: string): Promise<string[]> {
  return isFilm(await probeMedia(input)) ? WITHOUT_GAPS : [];
}

/** The filter that burns subtitles in. */
async function withSubtitleFilter<Result>(
  subtitle: string,
  work: (filter: string) => Promise<Result>,
): Promise<Result> {
  return withReadableText(subtitle, async (readable) => {
    if (!['.srt', '.vtt'].includes(extname(subtitle).toLowerCase())) {
      return work(`subtitles=filename=${escapeForFilter(readable)}`);
    }
    return inScratchFolder('subtitle-', async (folder) => {
      const styled = join(folder, 'styled.ass');
      await runFfmpeg(['-i', readable, styled]);
      await writeFile(styled, layOutSubtitles(await readFile(styled, 'utf8')));
      return work(`ass=filename=${escapeForFilter(styled)}:shaping=complex`);
    });
  });
}

/** ffmpeg reads UTF-8, and drops each line that is none: Windows programs save Chinese subtitles otherwise. */
async function withReadableText<Result>(
  subtitle: string,
  work: (readable: string) => Promise<Result>,
): Promise<Result> {
  const ending = extname(subtitle).toLowerCase();
  const bytes = ['.srt', '.vtt', '.ass', '.ssa'].includes(ending) && (await readRegularFile(subtitle));
  if (!bytes || isUtf8(bytes)) return work(subtitle);
  return inScratchFolder('subtitle-', async (folder) => {
    const readable = join(folder, `readable${ending}`);
    await writeFile(readable, decodeText(bytes));
    return work(readable);
  });
}

/** A path inside a filter is read twice: as the option's value, and as a part of the filter graph. */
function escapeForFilter(path: string): string {
  return path.replace(/[\\':]/g, '\\$&').replace(/[\\'[\],;]/g, '\\$&');
}
