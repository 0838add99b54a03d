import { LOW_OUTPUT_ITERATION_LIMIT } from '../../../common/pipeline';
import { getPlanArtifactSpec } from '../../../common/storyboard';
import type { CompletionScorer, IterationReport, IterationVerdict } from '../../../platform/agents';
import { TOOL_IDS } from '../../tools';
import { type DelegationRun, findUnfinishedStep } from './delegation/DelegationRun';
import { RUN_STOPPED } from './delegation/texts';
import { readProjectAutoApprove } from './readProjectAutoApprove';

// When a run of the orchestrator may end. Its words decide nothing, and neither do the user's: it is sent back only for
// a step that it has begun itself. What else the project lacks is for the user to ask for.

/** Sends the orchestrator back once for each step that it leaves unfinished; then the user decides. */
export function createCompletionScorers(run: DelegationRun): CompletionScorer[] {
  const reminded = new Set<string>();
  return [
    {
      id: 'orchestrator-plan-files',
      description: '本次运行开始的规划环节已完成',
      async score() {
        const step = run.isOnHold ? undefined : findUnfinishedStep(run);
        if (!step || reminded.has(step)) return { score: 1, reason: '检查通过。' };
        reminded.add(step);
        const fault = run.retries.get(step)?.feedback;
        return {
          score: 0,
          reason: [
            `规划阶段未完成：${getPlanArtifactSpec(step)?.fileName} 还没有做好。${fault ?? ''}`,
            `请继续委派 ${step}；不要由编排 agent 自行生成缺失产物，也不要重复已完成的环节。`,
          ].join('\n'),
        };
      },
    },
  ];
}

const ENOUGH_TEXT = 100;

/** After each step of the orchestrator: whether it must go on, or stop. */
export async function judgeIteration(
  run: DelegationRun,
  { idleSteps, text, end, isFinal }: IterationReport,
): Promise<IterationVerdict | undefined> {
  if (run.signal.aborted) return { continue: false, feedback: `${RUN_STOPPED}，请直接结束本轮。` };
  if (idleSteps > LOW_OUTPUT_ITERATION_LIMIT && text.length < ENOUGH_TEXT) {
    return {
      continue: false,
      feedback:
        '连续多步没有一个工具成功，本轮到此为止。请基于当前信息给出最终回答，并逐条说明用户要求中还有哪些没有做完。',
    };
  }
  if (!isFinal || !run.summaryDue) return undefined;
  run.summaryDue = false;
  // Whatever its last words are, they are the summary.
  if (end !== 'empty') return undefined;
  return { continue: true, feedback: buildSummaryReminder(await readProjectAutoApprove(run.projectId)) };
}

function buildSummaryReminder(autoApprove: boolean): string {
  return [
    '规划阶段文件已齐全，请立即输出阶段 3 Canvas 摘要：保存 topic.md，列出已生成文件与节点统计（用委派结果里的统计，不要读取 canvas.json）。',
    autoApprove
      ? `当前为自动批准模式：不要调用 ${TOOL_IDS.confirmCreativeChoices}，直接说明已按推荐方案执行。`
      : `请附「待你确认」小节并调用 ${TOOL_IDS.confirmCreativeChoices}；禁止重新执行 researcher、viralWriter、storyboardMaster、promptMaster。`,
    '用户明确要求更新画布时，可 B 级增量委派 assetGraphBuilder（mode: incremental）。',
  ].join('');
}
