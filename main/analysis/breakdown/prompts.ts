/*
 * Builds the user prompts for the three steps of a breakdown: looking at a batch of frames,
 * writing the report, and turning the report into a brief. The answers to the first are the
 * analyses of the second, whose report goes into the third. The functions only put text together,
 * and limitations pass through the same joining in both later prompts.
 */
import type { VideoInfo } from '../../../common/analysis';
import type { VudeziBrief, VudeziGoal } from '../../../common/breakdown';
import { baseNameOf } from '../../../common/paths';
import { formatMinutesSeconds } from '../../../common/text';
import type { FrameLevel } from './frames/chooseVudeziFrameLevel';
import type { VudeziFrame } from './frames/drawFrames';

// What the models are told about one film. Their standing instructions are those of the agents "video-vudezi-…".

/** The numbered sections of a report that a goal needs; 1, 2 and the closing 16 are always there. */
const VUDEZI_SECTIONS_BY_GOAL: Record<VudeziGoal, readonly number[]> = {
  full: [3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15],
  viral: [11, 13, 14],
  hook: [4, 8],
  diagnosis: [13, 15],
  mimic: [5, 12, 14],
};

/**
 * Goals may overlap, so a set removes duplicates: hook and diagnosis give 1, 2, 4, 8, 13, 15, 16.
 * The sort needs its comparison, as the default one would put 11 before 2.
 */
export function vudeziReportSections(goals: readonly VudeziGoal[]): number[] {
  const sections = new Set([1, 2, 16, ...goals.flatMap((goal) => VUDEZI_SECTIONS_BY_GOAL[goal])]);
  return [...sections].sort((a, b) => a - b);
}

const clock = (seconds: number) => formatMinutesSeconds(seconds, true);

/** Each frame has its time: no model could tell it from the picture. */
export function buildVisionUserPrompt(
  batch: number,
  frames: readonly VudeziFrame[],
  duration: number,
): string {
  // Gives for example "frame_0002.jpg (00:04)". The folder is left out; the bare name is what the
  // answer is asked to cite.
  const names = frames.map(({ path, time }) => `${baseNameOf(path)} (${clock(time)})`);
  // breakdown.test.ts recognises the prompts by phrases in their opening lines.
  return [
    `这是视频拉片的第 ${batch} 批帧（视频总时长约 ${clock(duration)}）。`,
    `本批帧文件（按顺序，括号内是它在片中的时间）：${names.join(', ')}`,
    '请按系统提示输出 Markdown 表格分析，绑定具体帧名。',
  ].join('\n');
}

interface SynthesisMaterial {
  goals: readonly VudeziGoal[];
  fileName: string;
  videoInfo: VideoInfo;
  changeCount: number;
  changesPerMinute: number;
  level: FrameLevel;
  spokenText: string;
  /** What the vision model has said, batch by batch. */
  analyses: readonly string[];
  limitations: readonly string[];
}

export function buildSynthesisUserPrompt(material: SynthesisMaterial): string {
  const { goals, videoInfo, analyses } = material;
  const { width, height, duration, fps } = videoInfo;
  const facts = [
    `- 文件名：${material.fileName}`,
    `- 时长：${clock(duration)}（${duration.toFixed(1)} 秒）`,
    `- 分辨率：${width}×${height}（${width >= height ? '横屏' : '竖屏'}）`,
    `- 帧率：${fps.toFixed(2)} fps`,
    `- 场景变化：${material.changeCount} 次（约 ${material.changesPerMinute.toFixed(1)} 次/分钟）`,
    `- 抽帧级别：Level ${material.level}`,
  ];
  // Numbers come from the position, so a batch left out of the list would shift those behind it.
  const batches = analyses.map((text, index) => `### 批次 ${index + 1}\n\n${text}`);
  return [
    '请根据以下材料合成最终拉片报告。\n',
    section('用户分析目标', goals.join(', ')),
    section('需要输出的章节编号', vudeziReportSections(goals).join(', ')),
    section('视频基础信息', facts.join('\n')),
    section('口播/字幕转写', material.spokenText.trim() || '（无可用转写文本）'),
    section('分批视觉分析', batches.join('\n\n') || '（无视觉批次分析，请主要依据转写文本。）'),
    section('已知限制', joinVudeziLimitations(material.limitations) ?? '（无）'),
    '请输出完整 Markdown 报告，包含用户选定章节，以及 §1 基础信息、§2 一句话总结、末尾 5 条最终结论。',
  ].join('\n');
}

export function buildBriefUserPrompt(
  source: VudeziBrief['source'],
  report: string,
  limitations: readonly string[],
  /** What was wrong with the first answer. */
  fault?: string,
): string {
  // The labels are the field names of the brief, which the model is to fill in.
  const facts = [
    `- fileName: ${source.fileName}`,
    `- durationSec: ${source.durationSec.toFixed(2)}`,
    `- aspectRatio: ${source.aspectRatio}`,
    `- resolution: ${source.resolution}`,
  ];
  // The error section appears only when a fault is passed, so a first request does not mention
  // one.
  return [
    '根据以下拉片报告与视频元数据，输出 vudezi-brief.json（严格 JSON，无 markdown 围栏）。\n',
    section('视频元数据', facts.join('\n')),
    section('拉片报告', report.trim()),
    section('已知限制', joinVudeziLimitations(limitations) ?? '（无）'),
    ...(fault ? [section('上一次输出的错误（请改正后重新输出完整 JSON）', fault)] : []),
    '要求：beats 覆盖全片、durationRatio 之和约 1；imitation.avoid 至少 1 条；optimizations 来自报告优化建议。',
  ].join('\n');
}

/** Nothing when there are none. */
export function joinVudeziLimitations(limitations: readonly string[]): string | undefined {
  // An empty result becomes undefined, not '', because the callers put in their own words with ??,
  // which would let an empty string through.
  return limitations.filter((text) => text.trim()).join('；') || undefined;
}

function section(heading: string, content: string): string {
  // The closing line break, together with the one from join, leaves an empty line before the next
  // heading.
  return `## ${heading}\n${content}\n`;
}
