/*
 * Describes what a call of the ffmpeg tool may contain. Only `action` and `projectId` are required
 * of every call; the other fields are optional or have a default, because one flat record serves
 * all actions. Which of them an action needs is therefore not checked here but stated by `needs`
 * in its operation.
 */
import { z } from 'zod';

/**
 * The one list behind both the schema's enum and the type below. `OPERATIONS` is keyed by that
 * type, so a new name here doesn't compile until it has an operation, "analyze" excepted.
 */
export const FFMPEG_ACTIONS = [
  'analyze',
  'convert',
  'resize',
  'extract_audio',
  'trim',
  'concat',
  'compress',
  'thumbnail',
  'gif',
  'subtitle',
  'speed',
  'rotate',
  'platform_optimize',
  'add_audio',
  'mix_audio',
] as const;

/**
 * Without `as const` above, this would be just `string`.
 */
export type FfmpegAction = (typeof FFMPEG_ACTIONS)[number];

/**
 * Refuses the empty string only; where the path leads isn't checked here.
 */
const path = z.string().min(1);

/** One record for all actions; each reads the fields it needs. */
export const ffmpegInput = z.object({
  action: z.enum(FFMPEG_ACTIONS),
  projectId: z.string().min(1).describe('项目 slug，对应 ~/.tessaloom/projects/{slug}'),
  inputPath: path.optional().describe('输入文件相对于项目目录的路径'),
  inputPaths: z.array(path).optional().describe('多个输入文件路径'),
  outputPath: path.optional().describe('输出文件相对于项目目录的路径，声音放 assets/audio/'),
  audioPath: path.optional().describe('音频文件路径'),
  subtitlePath: path.optional().describe('字幕文件路径'),
  videoCodec: z.enum(['libx264', 'libx265', 'libvpx-vp9', 'copy']).optional().describe('视频编码器'),
  audioCodec: z.enum(['aac', 'libmp3lame', 'libopus', 'copy']).optional().describe('音频编码器'),
  crf: z.number().min(0).max(51).optional().describe('视频质量 (0=无损, 23=默认, 51=最差)'),
  audioBitrate: z.string().optional().describe('音频比特率，如 128k, 192k'),
  width: z.number().optional().describe('目标宽度，-1 表示自动'),
  height: z.number().optional().describe('目标高度，-1 表示自动'),
  pad: z.boolean().default(false).describe('是否使用 padding 填充到目标尺寸'),
  format: z.enum(['mp3', 'wav', 'm4a']).default('mp3').describe('输出音频格式'),
  quality: z.number().min(0).max(9).optional().describe('MP3 质量 (0=最佳, 9=最差)'),
  start: z.string().optional().describe('起始时间，如 00:00:10 或 10（秒）'),
  duration: z.string().optional().describe('持续时长，如 30 或 00:00:30'),
  end: z.string().optional().describe('结束时间，如 00:00:40'),
  reEncode: z.boolean().default(false).describe('是否重新编码'),
  level: z.enum(['light', 'medium', 'heavy']).default('medium').describe('压缩强度'),
  fastStart: z.boolean().default(true).describe('是否添加 faststart 标记（网络播放优化）'),
  time: z.string().default('00:00:01').describe('提取时间点'),
  fps: z.number().min(5).max(30).default(10).describe('帧率'),
  highQuality: z.boolean().default(false).describe('是否使用调色板高质量模式'),
  mode: z
    .enum(['burn', 'soft', 'extract'])
    .optional()
    .describe('burn=烧录到画面, soft=软字幕, extract=从视频提取'),
  factor: z.number().min(0.25).max(4).optional().describe('速度倍率（0.5=慢放, 2=2倍速）'),
  adjustAudio: z.boolean().default(true).describe('是否同时调整音频速度'),
  degrees: z.enum(['90', '180', '270']).optional().describe('旋转角度'),
  platform: z
    .enum(['youtube', 'instagram_story', 'instagram_post', 'tiktok', 'twitter', 'bilibili'])
    .optional()
    .describe('目标平台'),
  replace: z.boolean().default(true).describe('true=替换原音频, false=混合叠加'),
  volume: z.number().min(0).max(2).default(1).describe('音频音量倍率'),
  shortest: z.boolean().default(true).describe('以较短流为准截断'),
  weights: z.array(z.number().min(0).max(1)).optional().describe('各路音频权重（默认等权混合）'),
  timeout: z.number().min(5000).max(600_000).default(120_000).describe('超时毫秒数'),
});

/**
 * The type after parsing: fields with a default, such as `fps`, are always present. `width` has
 * none because its fallback differs by action: 1280 for a thumbnail, 480 for a GIF.
 */
export type FfmpegInput = z.output<typeof ffmpegInput>;
