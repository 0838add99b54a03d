import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { ownValue } from '../../../common/json';
import { toSubAgentKey } from '../../../common/pipeline';
import { getPlanMarkdownFileName, PLAN_FILE_PRIMITIVES } from '../../../common/storyboard';
import { defineWorkflow } from '../../../platform/agents';
import { fileOf } from '../../projects';
import { prepareSteps } from './prepareSteps';
import { type PlannedSteps, type PlanStep, runPlannedSteps } from './runPlannedSteps';

const CANVAS_AGENT = 'asset-graph-builder';

const STEPS: PlannedSteps = {
  workflowId: 'video-production-plan',
  // The agent sees the refusal and goes on without.
  questions: 'decline',
  isPerEpisode: true,
  maxSteps: () => 60,
  outputOf: (step, place) => fileOf(place, fileNameOf(step)).absolutePath,
  promptOf: (step) =>
    isCanvasStep(step)
      ? step.prompt
      : `${step.prompt}\n\n必须调用 commit_plan_artifact 提交完整正文；聊天文字不会落盘。`,
  async execute({ step, output }, askAgent) {
    await askAgent();
    const fileName = markdownOf(step);
    if (!fileName || existsSync(output)) return;
    throw new Error(`Step "${step.stepId}" (${step.agentId}) 未通过 commit_plan_artifact 落盘 ${fileName}`);
  },
};

/** Writes the files of the plan, one after the other. */
export function createPlanWorkflow() {
  return defineWorkflow({
    id: STEPS.workflowId,
    steps: [
      prepareSteps,
      {
        id: 'execute-steps',
        // Without an execution of their own, commits and canvas writes are refused.
        execute: (context) =>
          runPlannedSteps(context, { ...STEPS, facts: { planExecutionId: randomUUID() } }),
      },
    ],
  });
}

function isCanvasStep({ stepId, agentId }: PlanStep): boolean {
  return [stepId, agentId].includes(CANVAS_AGENT);
}

function fileNameOf(step: PlanStep): string {
  return isCanvasStep(step) ? 'canvas.json' : (markdownOf(step) ?? `${step.stepId}.md`);
}

/** The document that the step must leave: its id names it, else its agent does. */
function markdownOf(step: PlanStep): string | undefined {
  if (isCanvasStep(step)) return undefined;
  const { stepId, agentId } = step;
  const named = [`${stepId}.md`, stepId].map((name) => ownValue<string>(PLAN_FILE_PRIMITIVES, name));
  return [...named, toSubAgentKey(agentId)].map((key) => key && getPlanMarkdownFileName(key)).find(Boolean);
}
