import { stat } from 'node:fs/promises';
import { messageOf, succeeds } from '../../common/errors';
import { formatMinutesSeconds } from '../../common/text';
import { type AgentTool, defineTool } from '../../platform/agents';
import {
  FfmpegError,
  getPhotoSize,
  isPhoto,
  probeMedia,
  resolveWorkingFfmpegProgram,
  uprightSize,
  writeWithFfmpeg,
} from '../media';
import { noteAgentFile } from '../projects';
import { describeTool } from './context/describeTool';
import { resolveToolOutput, resolveToolPath } from './context/guardPath';
import { type FfmpegInput, ffmpegInput } from './ffmpeg/ffmpegInput';
import { OPERATIONS } from './ffmpeg/operations';
import { TOOL_IDS } from './toolIds';

const ANALYZE_MS = 15_000;
const USES = [
  '将演示文稿导出的 MOV 转为视频合成框架可用的 MP4',
  '提取视频中的背景音乐',
  '裁剪口播片段',
  '压缩大视频以便网络传输',
  '制作封面缩略图',
  '批量转换音频格式',
];

/** Looking into a file changes nothing; everything else writes one. */
export const ffmpegActionNeedsApproval = (action: FfmpegInput['action']) => action !== 'analyze';

export function createFfmpegTool(): AgentTool {
  const operations = {
    analyze: { does: '分析音视频/图片文件元信息（编码、时长、分辨率、比特率等）' },
    ...OPERATIONS,
  };
  const actions = Object.entries(operations).map(([action, { does }]) => `- ${action}: ${does}`);
  const purpose = '音视频处理工具，基于 ffmpeg/ffprobe 提供完整的媒体处理能力。';
  return defineTool({
    id: TOOL_IDS.ffmpeg,
    description: describeTool(
      [purpose, '', '支持操作：', ...actions].join('\n'),
      USES,
      '需要提供 projectId、action 和对应参数。',
    ),
    requireApproval: ({ action }) => ffmpegActionNeedsApproval(action),
    approvedWith: () => TOOL_IDS.ffmpeg,
    inputSchema: ffmpegInput,
    async execute(call, { abortSignal }) {
      const { action } = call;
      const program = action === 'analyze' ? 'ffprobe' : 'ffmpeg';
      if (!(await succeeds(resolveWorkingFfmpegProgram(program)))) {
        return { success: false, message: `${program} 未安装。请运行: brew install ffmpeg` };
      }
      try {
        return await (action === 'analyze' ? analyze(call, abortSignal) : operate(call, action, abortSignal));
      } catch (error) {
        const advice = error instanceof FfmpegError && error.tookTooLong ? adviseTime(call) : '';
        return { success: false, message: `${action} 失败: ${messageOf(error, '未知错误')}${advice}` };
      }
    },
  });
}

function adviseTime({ action, mode }: FfmpegInput): string {
  const quicker = action === 'subtitle' && mode === 'burn' ? '，软字幕（mode: "soft"）只要几秒' : '';
  return `；timeout 最长 600000${quicker}`;
}

async function operate(call: FfmpegInput, action: keyof typeof OPERATIONS, signal: AbortSignal) {
  const { needs, make, done, unit } = OPERATIONS[action];
  const needed = typeof needs === 'function' ? needs(call) : needs;
  const missing = needed.find((field) => call[field] === undefined || String(call[field]) === '');
  if (missing) throw new Error(`缺少参数 ${missing}`);

  const { projectId, outputPath = '', inputPath, inputPaths, audioPath, subtitlePath, timeout } = call;
  const isNeeded = (field: keyof FfmpegInput) => needed.includes(field);
  const locate = async (field: keyof FfmpegInput, path = '') => {
    if (!isNeeded(field)) return '';
    const file = resolveToolPath(projectId, path);
    await stat(file);
    return file;
  };
  const files = {
    input: await locate('inputPath', inputPath),
    inputs: await Promise.all((inputPaths ?? []).map((path) => locate('inputPaths', path))),
    audio: await locate('audioPath', audioPath),
    subtitle: await locate('subtitlePath', subtitlePath),
    output: resolveToolOutput(projectId, outputPath, TOOL_IDS.ffmpeg),
  };
  const bytesBefore = files.input ? (await stat(files.input)).size : 0;
  const options = { timeoutMs: Math.ceil(timeout), signal };
  const write = async (args: string[], output = files.output) => {
    await writeWithFfmpeg(['-abort_on', 'empty_output', ...args], output, options);
    // The palette of a GIF stays beside it.
    if (output !== files.output) await noteAgentFile(projectId, output);
  };
  await make(call, files, write, options);

  await noteAgentFile(projectId, files.output);

  const { size } = await stat(files.output);
  return {
    success: true,
    outputPath,
    size,
    sizeFormatted: unit === 'MB' ? inMegabytes(size) : `${(size / 1024).toFixed(0)}KB`,
    message: done(call, [bytesBefore, size]),
  };
}

const inMegabytes = (bytes: number) => `${(bytes / 1024 / 1024).toFixed(1)}MB`;

async function analyze({ projectId, inputPath }: FfmpegInput, signal: AbortSignal) {
  if (!inputPath) throw new Error('缺少参数 inputPath');
  const file = resolveToolPath(projectId, inputPath);
  if (!(await succeeds(stat(file)))) return { success: false, message: `文件不存在: ${inputPath}` };

  const options = { timeoutMs: ANALYZE_MS, signal };
  const facts = await probeMedia(file, options);
  const { format, streams } = facts;
  const photoSize = isPhoto(facts) ? await getPhotoSize(file, facts, options) : undefined;
  const duration = Number(format.duration);
  const times = duration > 0 && { duration, durationFormatted: formatMinutesSeconds(duration) };
  const size = Number(format.size);
  return {
    success: true,
    ...times,
    ...(size > 0 && { size, sizeFormatted: inMegabytes(size) }),
    info: {
      file: inputPath,
      format: format.format_long_name ?? format.format_name,
      ...times,
      ...(size > 0 && { size: inMegabytes(size) }),
      ...(format.bit_rate && { bitrate: `${(Number(format.bit_rate) / 1000).toFixed(0)}kbps` }),
      streams: streams.map((stream) => {
        const [width, height] = photoSize ?? uprightSize(stream);
        return {
          type: stream.codec_type,
          codec: stream.codec_name,
          ...(width && height && { resolution: `${width}x${height}` }),
          sampleRate: stream.sample_rate,
          channels: stream.channels,
        };
      }),
    },
    message: `分析完成: ${inputPath}`,
  };
}
