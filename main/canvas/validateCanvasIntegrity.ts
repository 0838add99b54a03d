/*
 * Checks a stored canvas against its storyboard and its asset prompts, and turns the outcome into
 * a report for the program and a text for an agent. The three files are read together; a canvas
 * that is missing or unreadable ends the check with a single warning, otherwise the warnings on
 * structure come before those on references. Counts, open nodes and failures are added only when
 * the check has run to its end.
 */
import {
  type CanvasCount,
  type CanvasEnvelope,
  collectCanvasNodes,
  countNodes,
  nodeDisplayLabel,
  parseCanvasDocument,
} from '../../common/canvas';
import { textOf } from '../../common/json';
import { hasSpeaker, readPlanArtifact, readProjectById } from '../projects';
import { readCast } from '../series';
import { checkCanvasIntegrity, type IntegrityWarning } from './checkCanvasIntegrity';
import { checkReferences } from './checkReferences';

export interface IntegrityReport extends Partial<Pick<CanvasCount, 'nodes'>> {
  warnings: IntegrityWarning[];
  summary: string;
  /** By type, the nodes that are still to be ordered: the name under which the user sees each, by its id. */
  open?: Record<string, Record<string, string>>;
  /** Why nothing came of an order, by the id of its node. */
  failed?: Record<string, string>;
}

/**
 * Limits only the items that are written out; the heading of the feedback still gives the full
 * number.
 */
const MOST_ITEMS = 10;

/** Compares the canvas of a project, or of an episode, with its plan as both are stored. Never throws. */
export async function validateCanvasIntegrity(
  projectId: string,
  { episodeIdHint }: { episodeIdHint?: string } = {},
): Promise<IntegrityReport> {
  try {
    const names = ['canvas.json', 'storyboard.md', 'assets-prompts.md'];
    // The results come in the order of `names`, which the destructuring relies on. A plan file
    // without content is passed on as undefined, since `checkCanvasIntegrity` tells of it itself.
    const [canvasText, storyboard, assetsPrompts] = await Promise.all(
      names.map(async (name) => (await readPlanArtifact(projectId, name, { episodeIdHint })).content),
    );
    if (canvasText === undefined) {
      return reportOf([{ code: 'integrity_skipped', message: 'canvas.json 未找到，跳过完整性校验' }]);
    }
    const canvas = parseCanvasDocument(canvasText);
    if (!canvas) {
      return reportOf([{ code: 'integrity_skipped', message: 'canvas.json 无法解析，跳过完整性校验' }]);
    }
    const projectType = (await readProjectById(projectId))?.projectType;
    // A cast that cannot be read becomes undefined instead of ending the check, so the warnings on
    // structure are kept.
    const warnings = [
      ...checkCanvasIntegrity({
        canvas,
        storyboard,
        assetsPrompts,
        hasSpeaker: await hasSpeaker(projectType),
      }),
      ...checkReferences(canvas, await readCast(projectId).catch(() => undefined)),
    ];
    return { ...reportOf(warnings), ...countByName(canvas) };
  } catch (error) {
    console.warn('[canvas-integrity] check failed:', projectId, error);
    return reportOf([{ code: 'integrity_check_failed', message: '完整性校验执行失败，已跳过' }]);
  }
}

function countByName(canvas: CanvasEnvelope): Pick<IntegrityReport, 'nodes' | 'open' | 'failed'> {
  const { nodes, open } = countNodes(canvas);
  const all = collectCanvasNodes(canvas.nodes);
  // Names are gathered from all nodes first, because `open` gives only ids by type. An id without
  // a name stands for itself.
  const names = new Map(all.map(({ id, data = {} }) => [id, nodeDisplayLabel({ id, data })]));
  const reasons = all.flatMap(({ id, data }) => {
    const reason = textOf(data?.errorMessage);
    return reason ? [[id, reason]] : [];
  });
  const named = Object.entries(open).map(([type, ids]) => [
    type,
    Object.fromEntries(ids.map((id) => [id, names.get(id) ?? id])),
  ]);
  // Without a failure the key is left out altogether, so a reader must not expect an empty object.
  const failed = reasons.length > 0 ? { failed: Object.fromEntries(reasons) } : {};
  return { nodes, open: Object.fromEntries(named), ...failed };
}

function reportOf(warnings: IntegrityWarning[]): IntegrityReport {
  return { warnings, summary: warnings.length > 0 ? `${warnings.length} 项 warning` : '无 warning' };
}

/** The warnings as an agent reads them; empty without any. */
export function formatCanvasIntegrityFeedback({ warnings }: IntegrityReport): string {
  if (warnings.length === 0) return '';
  const items = warnings.slice(0, MOST_ITEMS).map(({ code, message, suggestion, context }, index) => {
    // The parts that are there are joined: version VERSION_001 and shot X0 without a type give
    // "VERSION_001 / X0".
    const place = context && [context.version, context.shotId, context.assetType].filter(Boolean).join(' / ');
    const item = `${index + 1}. [${code}] ${place ? `[${place}]` : ''} ${message}`;
    // A suggestion takes a second line within its item, so the number of lines can exceed the
    // number of items.
    return suggestion ? `${item}\n   建议：${suggestion}` : item;
  });
  return [
    `[Canvas 完整性提示] 发现 ${warnings.length} 项 warning（不阻断，可自行判断是否修复）：`,
    '',
    ...items,
    '',
    '小问题可忽略并继续下游；明显缺镜/缺节点时请先修复。',
  ].join('\n');
}
