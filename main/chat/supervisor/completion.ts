import { LOW_OUTPUT_ITERATION_LIMIT } from '../../../common/pipeline';
import type { CompletionScorer, IterationReport, IterationVerdict } from '../../../platform/agents';
import { validatePlanArtifactOnDisk } from '../../projects';
import { TOOL_IDS } from '../../tools';
import type { DelegationRun } from './delegation/DelegationRun';
import { RUN_STOPPED } from './delegation/texts';
import { collectPlanFileStatus } from './planFiles';
import { readProjectAutoApprove } from './readProjectAutoApprove';
import { hasGenerationReport, hasPhase3CanvasSummary, mentionsGenerationDispatch } from './runIntent';

// When a run of the orchestrator may end.

/** A check that finds the same fault again this often in a row gives up: asking once more would change nothing. */
const MOST_FRUITLESS = 2;

/** Whether the run has begun something that it must complete. A greeting or a question costs one model call. */
function hasWorkToComplete({ hasPlanned, wantsToGoOn, isWholeSeries, isOnHold }: DelegationRun): boolean {
  return (hasPlanned || wantsToGoOn) && !isWholeSeries && !isOnHold;
}

/** All of them must hold before the run ends. */
export function createCompletionScorers(run: DelegationRun): CompletionScorer[] {
  const scorer = (
    id: string,
    description: string,
    findFault: (output: string) => Promise<string | undefined>,
  ): CompletionScorer => {
    let lastFault: string | undefined;
    let fruitless = 0;
    return {
      id,
      description,
      async score({ output }) {
        const fault = hasWorkToComplete(run) ? await findFault(output) : undefined;
        fruitless = fault !== undefined && fault === lastFault ? fruitless + 1 : 0;
        lastFault = fault;
        return fault !== undefined && fruitless < MOST_FRUITLESS
          ? { score: 0, reason: fault }
          : { score: 1, reason: '检查通过。' };
      },
    };
  };
  return [
    scorer(
      'orchestrator-plan-files',
      '规划阶段文件齐全（research/script/storyboard/assets-prompts/canvas）',
      async () => (run.isResearchOnly ? undefined : findMissingFiles(run)),
    ),
    scorer('orchestrator-canvas-nodes', 'canvas.json 含有效 nodes 数组', async () =>
      run.isResearchOnly ? undefined : findCanvasFault(run),
    ),
    scorer(
      'orchestrator-generate-report',
      'video-production-generate 完成后须有执行摘要报告',
      async (output) =>
        mentionsGenerationDispatch(output) && !hasGenerationReport(output) ? MISSING_REPORT : undefined,
    ),
  ];
}

const MISSING_REPORT =
  '已 dispatch video-production-generate 但尚未输出完成报告。请 query_workflows 确认完成后读取 canvas.json，输出执行摘要、节点统计表与下一步建议。';

async function findMissingFiles({ projectId, episodeId }: DelegationRun): Promise<string | undefined> {
  const missing = (await collectPlanFileStatus(projectId, episodeId)).filter(({ ok }) => !ok);
  if (missing.length === 0) return undefined;
  const names = missing.map(({ file }) => file).join(', ');
  return `规划阶段未完成，缺少: ${names}。请继续按顺序委派 ${missing[0]?.primitive}（已完成文件勿重复生成）。请继续按顺序委派对应 sub agent；不要由编排 agent 自行生成缺失产物。`;
}

async function findCanvasFault({ projectId, episodeId }: DelegationRun): Promise<string | undefined> {
  const verdict = await validatePlanArtifactOnDisk(projectId, 'assetGraphBuilder', {
    episodeIdHint: episodeId,
  });
  if (verdict.ok) return undefined;
  const { feedback, reason } = verdict;
  if (reason === 'json') {
    return `${feedback || 'canvas.json 无效'}。请 B 级增量委派 assetGraphBuilder（mode: incremental，prompt 含 repair_json_file 第一步）。`;
  }
  if (reason === 'missing') {
    return `${feedback || 'canvas.json 缺失或未通过 write_canvas_json 落盘'}。请重新委派 assetGraphBuilder 并确保调用 write_canvas_json。`;
  }
  return feedback || 'canvas.json 无效，请 assetGraphBuilder 调用 write_canvas_json。';
}

const ENOUGH_TEXT = 100;

/** After each step of the orchestrator: whether it must go on, or stop. */
export async function judgeIteration(
  run: DelegationRun,
  { iteration, text, finishReason, isFinal }: IterationReport,
): Promise<IterationVerdict | undefined> {
  if (run.signal.aborted) return { continue: false, feedback: `${RUN_STOPPED}，请直接结束本轮。` };
  if (iteration > LOW_OUTPUT_ITERATION_LIMIT && text.length < ENOUGH_TEXT) {
    return {
      continue: false,
      feedback: '已完成足够迭代但未生成足够内容。请基于当前信息生成最终输出。',
    };
  }
  const hasReport = hasGenerationReport(text) || text.includes('canvas.json');
  const isEnding = finishReason === 'stop' || isFinal;
  if (isEnding && hasWorkToComplete(run) && mentionsGenerationDispatch(text) && !hasReport) {
    return { continue: true, feedback: GENERATION_REPORT_INSTRUCTION };
  }
  if (!isFinal || !run.summaryDue) return undefined;
  if (hasPhase3CanvasSummary(text)) {
    run.summaryDue = false;
    return undefined;
  }
  return { continue: true, feedback: buildSummaryReminder(await readProjectAutoApprove(run.projectId)) };
}

const GENERATION_REPORT_INSTRUCTION = [
  '检测到 video-production-generate 已 dispatch 但尚未提供完成报告。请执行阶段 6 完成总结：',
  `1. 调用 ${TOOL_IDS.queryWorkflows}（传入 projectId）查询状态；`,
  `2. 状态为 completed 后，用 ${TOOL_IDS.readFile} 读取 canvas.json；`,
  '3. 按类型与状态（done / error / idle）统计节点；',
  '4. 输出格式化的完成报告：执行摘要、节点统计表、已生成资产数量、下一步建议；',
  '5. 以「全流程已完成，所有资产已生成」收尾。',
].join('\n');

function buildSummaryReminder(autoApprove: boolean): string {
  return [
    '规划阶段文件已齐全，请立即输出阶段 3 Canvas 摘要：保存 topic.md、读取 canvas.json 列出已生成文件与节点统计。',
    autoApprove
      ? `当前为自动批准模式：不要调用 ${TOOL_IDS.confirmCreativeChoices}，直接说明已按推荐方案执行。`
      : `请附「待你确认」小节并调用 ${TOOL_IDS.confirmCreativeChoices}；禁止重新执行 researcher、viralWriter、storyboardMaster、promptMaster。`,
    '用户明确要求更新画布时，可 B 级增量委派 assetGraphBuilder（mode: incremental）。',
  ].join('');
}
