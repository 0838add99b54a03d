/*
 * Measures a sound file of a project with ffprobe and answers with its length, format and, where
 * known, sample rate and channels. The checks run from cheap to costly: the file, then the
 * program, then the probe itself. Each has its own message, and whatever throws on the way is
 * turned into a refusal as well.
 */
import { stat } from 'node:fs/promises';
import { z } from 'zod';
import { messageOf, succeeds } from '../../common/errors';
import { formatMinutesSeconds } from '../../common/text';
import { type AgentTool, defineTool } from '../../platform/agents';
import { probeMedia, resolveWorkingFfmpegProgram } from '../media';
import { describeTool } from './context/describeTool';
import { resolveToolPath } from './context/guardPath';
import { toAssetsPath } from './files/toAssetsPath';
import { TOOL_IDS } from './toolIds';

/**
 * Fifteen seconds, so that a file on which ffprobe hangs cannot hold up the agent for good.
 */
const PROBE_MS = 15_000;

export function createGetAudioDurationTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.getAudioDuration,
    description: describeTool(
      '使用 ffprobe 读取音频文件的时长（秒）。支持 mp3、wav、m4a、aac、flac、ogg、wma。',
      ['计算 PDF 每页幻灯片的停留时间', '字幕同步', '确定视频合成的总帧数'],
      '需要提供 projectId 和 audioPath。',
    ),
    inputSchema: z.object({
      projectId: z.string().min(1).describe('项目 slug'),
      audioPath: z.string().min(1).describe('音频文件相对于项目目录的路径，如 assets/audio/voiceover.wav'),
    }),
    async execute({ projectId, audioPath }, { abortSignal: signal }) {
      const refuse = (message: string) => ({ success: false, message });
      try {
        const file = resolveToolPath(projectId, audioPath);
        if (!(await succeeds(stat(file)))) return refuse(`音频文件不存在: ${audioPath}`);
        // Asked before probing, so that a missing program is not reported as a broken file.
        if (!(await succeeds(resolveWorkingFfmpegProgram('ffprobe')))) {
          return refuse('ffprobe 未安装。请安装 ffmpeg: brew install ffmpeg');
        }
        const { format, streams } = await probeMedia(file, { timeoutMs: PROBE_MS, signal });
        const duration = Number(format.duration);
        // Written as a negation to catch NaN too: a missing duration becomes NaN, for which
        // "duration <= 0" would be false.
        if (!(duration > 0)) return refuse(`无法读取音频时长，文件可能损坏或格式不支持: ${audioPath}`);
        // May be undefined; the spreads below then add no sampleRate or channels.
        const sound = streams.find(({ codec_type }) => codec_type === 'audio');
        const durationFormatted = formatMinutesSeconds(duration);
        return {
          success: true,
          duration,
          durationFormatted,
          publicPath: toAssetsPath(projectId, file),
          format: format.format_name,
          ...(sound?.sample_rate && { sampleRate: Number(sound.sample_rate) }),
          ...(sound?.channels && { channels: sound.channels }),
          message: `音频时长 ${durationFormatted} (${duration.toFixed(2)}秒)`,
        };
      } catch (error) {
        return refuse(`获取音频时长失败: ${messageOf(error, '未知错误')}`);
      }
    },
  });
}
