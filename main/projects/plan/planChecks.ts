import {
  collectForbiddenTerms,
  formatBeatId,
  type VudeziBeat,
  type VudeziBrief,
} from '../../../common/breakdown';
import {
  formatCanvasValidationErrors,
  getCanvasValidationSummary,
  normalizeCanvasDocument,
  validateCanvasDocument,
} from '../../../common/canvas';
import { isPlainObject, parseJsonWithLocation } from '../../../common/json';
import { toSubAgentKey } from '../../../common/pipeline';
import { normalizeProjectType } from '../../../common/project';
import { getProjectTypePlanArtifactSpec, matchesPlanArtifactMarkers } from '../../../common/storyboard';
import { getStoredVoiceIds } from '../../settings';

/** The feedback goes to the orchestrator, which delegates the step again with it. */
export type PlanArtifactVerdict =
  | { ok: true }
  | {
      ok: false;
      reason: 'missing' | 'format' | 'json';
      feedback: string;
      /** The fault lies in another file, on which this one builds. */
      isElsewhere?: boolean;
    };

export interface PlanArtifactContext {
  projectType?: string;
  aspectRatio?: string;
}

const OK: PlanArtifactVerdict = { ok: true };
const wrongFormat = (feedback: string): PlanArtifactVerdict => ({ ok: false, reason: 'format', feedback });

/** Holds the text of a planning step's file to its rules. A step without a file passes. */
export function validatePlanArtifactContent(
  primitive: string,
  text: string,
  context: PlanArtifactContext = {},
): PlanArtifactVerdict {
  const key = toSubAgentKey(primitive);
  const spec = getProjectTypePlanArtifactSpec(key, context.projectType);
  if (!spec) return OK;
  const size = Buffer.byteLength(text);
  if (size < spec.minBytes) {
    const feedback = `${spec.fileName} 过短（${size} 字节，至少需要 ${spec.minBytes}）。`;
    return { ok: false, reason: 'missing', feedback };
  }
  if (key === 'assetGraphBuilder') return checkCanvasArtifact(text, context);
  if (!matchesPlanArtifactMarkers(key, text, context.projectType)) {
    return wrongFormat(`${spec.fileName} 缺少建议章节（${spec.requiredSections.join('；')}）。`);
  }
  if (key === 'storyboardMaster') return checkStoryboardSfxColumn(text, context.projectType);
  return key === 'promptMaster' ? checkAssetPromptEntries(text) : OK;
}

function checkCanvasArtifact(
  text: string,
  { projectType, aspectRatio }: PlanArtifactContext,
): PlanArtifactVerdict {
  const parsed = parseCanvasText(text);
  if (!parsed.ok) return parsed;
  const context = { projectType, aspectRatio, allowedVoiceIds: getStoredVoiceIds() };
  const summary = getCanvasValidationSummary(parsed.value, context);
  if (!summary) return OK;
  const { errors } = validateCanvasDocument(normalizeCanvasDocument(parsed.value, context), context);
  const feedback = [
    summary,
    ...(errors.length > 0 ? [formatCanvasValidationErrors(errors, 5)] : []),
    '请 B 级增量委派 assetGraphBuilder（mode: incremental）修复 canvas.json。',
  ];
  return { ok: false, reason: 'json', feedback: feedback.join('\n') };
}

/** One that lies in its place is the user's: only what can't be read, or holds nothing, is at fault. */
export function checkStoredCanvas(text: string): PlanArtifactVerdict {
  const parsed = parseCanvasText(text);
  if (!parsed.ok) return parsed;
  const nodes = isPlainObject(parsed.value) ? parsed.value.nodes : undefined;
  if (!Array.isArray(nodes)) return { ok: false, reason: 'json', feedback: 'canvas.json 根结构无效' };
  return nodes.length > 0 ? OK : wrongFormat('canvas.json 里还没有节点。');
}

function parseCanvasText(text: string) {
  const parsed = parseJsonWithLocation(text);
  if (parsed.ok) return parsed;
  const { line, column, byteOffset } = parsed.location;
  const place = `第 ${line} 行第 ${column} 列（offset ${byteOffset}）`;
  const feedback = `canvas.json 不是合法 JSON（${place}）：${parsed.error.message}`;
  return { ok: false, reason: 'json', feedback } as const;
}

/** Where sound carries the film, it is planned shot by shot. */
function checkStoryboardSfxColumn(text: string, projectType: string | undefined): PlanArtifactVerdict {
  const type = normalizeProjectType(projectType);
  if (
    !['talking-head', 'general'].includes(type) ||
    /\|[^\S\n]*Shot ID[^\S\n]*\|(?:.*\|)?[^\S\n]*sfx[^\S\n]*\|/i.test(text)
  )
    return OK;
  if (!/\|[^\S\n]*Shot ID[^\S\n]*\|/i.test(text)) {
    return wrongFormat('storyboard.md 的 Shot List 没有 Shot ID 列：表头第一列写 Shot ID。');
  }
  return wrongFormat(
    `storyboard.md 在 projectType=${type} 下必须为每个 VERSION 的 Shot List 包含 sfx 列（当前第 1 个 VERSION 缺失）。`,
  );
}

const ENTRY_HEADING = /^#{2,4} +(?:Shot +)?S?\d+ *[—–-] *(?:aiImage|aiVideo).*$/gim;

/** One entry of a picture or a video must name its shot and say something. */
function checkAssetPromptEntries(text: string): PlanArtifactVerdict {
  const headings = [...text.matchAll(ENTRY_HEADING)];
  const hasShotPrompt = headings.some((heading, at) => {
    const body = text.slice(heading.index + heading[0].length, headings[at + 1]?.index);
    return (
      /^[^\S\n]*[-*+][^\S\n]*shotId:[^\S\n]*\S/im.test(body) && (hasBlockPrompt(body) || hasLinePrompt(body))
    );
  });
  if (hasShotPrompt) return OK;
  return wrongFormat(
    'assets-prompts.md 须含至少一条 shot 级 aiImage/aiVideo 条目（含 shotId 与非空 prompt）；仅有 aiSfx 或方案摘要不足。',
  );
}

function hasBlockPrompt(body: string): boolean {
  return /^[^\S\n]*(?:[-*+][^\S\n]*)?prompt:[^\S\n]*\|[^\S\n]*\r?\n(?:[^\S\n]*\r?\n)*[^\S\n]+\S/im.test(body);
}

function hasLinePrompt(body: string): boolean {
  const value = /^[^\S\n]*[-*+][^\S\n]*prompt:\s*(.*)$/im.exec(body)?.[1]?.trim() ?? '';
  return !['|', '>', '—', '-'].includes(value) && value.replace(/^["']|["']$/g, '').trim() !== '';
}

interface BeatMapRow {
  beatId: string;
  durationRatio: number;
  narrativeRole: string;
  scriptSegment: string;
}

/** The cells of the table rows among the lines, without the line that divides head and body. */
function tableRows(lines: string[]): string[][] {
  return lines
    .map((line) => line.trim())
    .filter((line) => line.startsWith('|') && !/^\|?[\s:|-]+\|?$/.test(line))
    .map((line) =>
      line
        .replace(/^\||\|$/g, '')
        .split(/(?<!\\)\|/)
        .map((cell) => cell.replaceAll('\\|', '|').trim()),
    );
}

/** The table below "## Reference Beat Map" of a script; rows without a beat or a role do not count. */
export function parseBeatMapRows(script: string): BeatMapRow[] {
  const lines = script.split(/\r?\n/);
  const start = lines.findIndex((line) => /^##\s+(?:\d+\.\s*)?Reference Beat Map\s*$/i.test(line));
  if (start < 0) return [];
  const rest = lines.slice(start + 1);
  const end = rest.findIndex((line) => /^##\s/.test(line));
  const [header, ...rows] = tableRows(end < 0 ? rest : rest.slice(0, end));
  const names = header?.map((name) => name.toLowerCase().replace(/[\s_-]/g, '')) ?? [];
  const columns = ['beatid', 'durationratio', 'narrativerole', 'scriptsegment'].map((name) =>
    names.indexOf(name),
  );
  if (columns.includes(-1)) return [];
  return rows.flatMap((cells) => {
    const [beat = '', ratio = '', narrativeRole = '', scriptSegment = ''] = columns.map(
      (at) => cells[at] ?? '',
    );
    const beatId = normalizeBeatId(beat);
    const durationRatio = Number(ratio);
    if (!beatId || !narrativeRole) return [];
    return [{ beatId, durationRatio, narrativeRole, scriptSegment }];
  });
}

/** "beat-0007", "7" and "BEAT-7" are all beat-007. */
function normalizeBeatId(cell: string): string | undefined {
  const index = Number(/^(?:beat-)?(\d+)$/i.exec(cell.trim())?.[1] ?? 0);
  return index >= 1 ? formatBeatId(index) : undefined;
}

/**
 * What is wrong with a script's beat map; nothing when each of its rows follows a beat of the reference. The user may want
 * fewer segments, or one of them twice.
 */
export function checkBeatMapAgainstBrief(script: string, brief: VudeziBrief): string | undefined {
  const rows = parseBeatMapRows(script);
  if (rows.length === 0) return 'script.md 缺少 ## Reference Beat Map 表或表头格式错误';
  const forbidden = collectForbiddenTerms(brief);
  for (const row of rows) {
    const beat = brief.beats.find(({ index }) => formatBeatId(index) === row.beatId);
    const fault = beat
      ? checkBeat(row, beat, forbidden)
      : `Beat Map 的 ${row.beatId} 不在 vudezi-brief.json 里`;
    if (fault) return fault;
  }
  return undefined;
}

function checkBeat(row: BeatMapRow, beat: VudeziBeat, forbidden: string[]): string | undefined {
  const { beatId, durationRatio, narrativeRole, scriptSegment } = row;
  // Rounded, since 0.334 - 0.333 is a little more than 0.001. What is no number is none that fits.
  if (!(Number(Math.abs(durationRatio - beat.durationRatio).toFixed(9)) <= 0.001)) {
    return `Beat Map ${beatId} durationRatio ${durationRatio} 与 brief ${beat.durationRatio} 不一致`;
  }
  if (narrativeRole !== beat.narrativeRole.trim()) return `Beat Map ${beatId} narrativeRole 与 brief 不一致`;
  if (scriptSegment === '') return `Beat Map ${beatId} scriptSegment 为空`;
  const term = forbidden.find((word) => scriptSegment.includes(word));
  return term && `Beat Map ${beatId} scriptSegment 含禁止词：${term}`;
}

/** The same for a storyboard: its shot list must reach every beat of the script; without one, of the reference. */
export function checkStoryboardBeatsAgainstBrief(
  storyboard: string,
  brief: VudeziBrief,
  script?: string,
): string | undefined {
  const reached = collectShotListBeatIds(storyboard);
  const wanted = script
    ? parseBeatMapRows(script).map(({ beatId }) => beatId)
    : brief.beats.map(({ index }) => formatBeatId(index));
  const missing = wanted.find((id) => !reached.has(id));
  return missing && `storyboard Shot List 缺少 beatId ${missing}`;
}

function collectShotListBeatIds(storyboard: string): Set<string> {
  const ids = new Set<string>();
  let isInside = false;
  let column = -1;
  for (const line of storyboard.split('\n').map((text) => text.trim())) {
    if (/^#{2,4}\s.*shot ?list|^#{2,4}\s+镜头列表/i.test(line)) {
      isInside = true;
      column = -1;
    } else if (line.startsWith('##') && !/shot ?list|镜头列表/i.test(line)) isInside = false;
    const [cells] = isInside ? tableRows([line]) : [];
    if (!cells) continue;
    const cell = cells[column];
    if (column < 0) column = cells.findIndex((name) => /^beat[ _]?id$/i.test(name));
    else if (cell) ids.add(normalizeBeatId(cell) ?? cell);
  }
  return ids;
}
