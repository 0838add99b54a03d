/*
 * Offers agents a tool that starts a workflow run in the background and answers its id. A call
 * passes a row of refusals first: generation, steps whose agents order paid media or start
 * workflows themselves, step ids that can't name a file, and ids whose file is a film document.
 * Only then are the texts of these steps set aside and the plan dispatched; if either fails, what
 * was set aside is put back. Refusals are answers with `success: false` and a message for the
 * model.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { fitForWindows, toNamePart } from '../../common/paths';
import { isProtectedProjectFile, SERIES_ROOT_FILES } from '../../common/project';
import { isPlanMarkdownPath } from '../../common/storyboard';
import { ARTICLE_STEP, ARTICLE_WORKFLOW, GENERATE_WORKFLOW, type WorkflowPlan } from '../../common/workflow';
import { type AgentTool, defineTool } from '../../platform/agents';
import { readProjectById } from '../projects';
import { projectOfRun } from './context/inProjectOfRun';
import { setTextsAside } from './files/setTextsAside';
import { TOOL_IDS } from './toolIds';
import { ordersPaidMedia, startsWorkflows } from './toolSets';

/** Some disks take "Script.md" for the same file. */
function isFilmDocument(path: string): boolean {
  // Expects lists in lower case, since only the given path is lowered here.
  const file = path.toLowerCase();
  return isPlanMarkdownPath(file) || isProtectedProjectFile(file) || SERIES_ROOT_FILES.includes(file);
}

/** Whether every system takes the name for a file, and none takes it for a path. */
function isPlainName(name: string): boolean {
  // A name passes only if cleaning it changes nothing, so a doubtful one is refused and never
  // silently renamed. The dot is checked apart, which also keeps out "." and "..".
  return name !== '' && !name.startsWith('.') && name === fitForWindows(toNamePart(name));
}

/**
 * `agentId` and `stepId` are free strings here; what they may be is decided in `execute`, where a
 * refusal can explain itself and suggest another value.
 */
const inputSchema = z.object({
  workflowId: z
    .enum([GENERATE_WORKFLOW, ARTICLE_WORKFLOW])
    .describe(
      'Which workflow template to run. Planning (research/script/storyboard/canvas) uses supervisor delegation — do not dispatch video-production-plan.',
    ),
  projectId: z.string().describe('The project ID to run the workflow for'),
  topic: z.string().describe('The main topic or task description'),
  steps: z
    .array(
      z.object({
        stepId: z
          .string()
          .describe(
            `Names the step and its file: "article-notes" writes article-notes.md. The last one is "${ARTICLE_STEP}"`,
          ),
        agentId: z.string().describe('The agent for this step, such as "researcher" or "viral-writer"'),
        prompt: z.string().describe('The prompt to send to the agent for this step'),
        dependsOn: z.array(z.string()).default([]).describe('Step IDs this step depends on'),
      }),
    )
    .describe('The ordered list of steps to execute'),
});

/** `dispatch` starts a run and answers its id. Generation is the user's to start: it costs money. */
export function createDispatchWorkflowTool(
  dispatch: (plan: WorkflowPlan, options: { composerModel?: string }) => Promise<string>,
): AgentTool {
  return defineTool({
    id: TOOL_IDS.dispatchWorkflow,
    description:
      "Starts a workflow run and answers its ID; it works in the background. Its steps can't call what asks the user: call that yourself, before the run or after it.",
    inputSchema,
    async execute({ workflowId, projectId: given, topic, steps }, { requestContext }) {
      // This and the reading of the project below stand outside the `try`: their errors leave
      // `execute` as errors and don't become an answer.
      const projectId = projectOfRun(TOOL_IDS.dispatchWorkflow, given, requestContext);
      if (workflowId === GENERATE_WORKFLOW) {
        const message =
          'video-production-generate 必须由用户在「资产节点图已生成」通知卡片上点击「开始生成」手动启动；编排 agent 不得调用 dispatch_workflow 启动批量资产生成。';
        return { success: false as const, message };
      }
      // The first offending step is enough to refuse the whole call; no step has run and no file
      // has been touched by then.
      const paid = steps.find(({ agentId }) => ordersPaidMedia(agentId));
      if (paid) {
        const message = `步骤 "${paid.stepId}" 的 ${paid.agentId} 会产生付费的图片、视频或语音，必须由用户手动启动；编排 agent 不得通过 dispatch_workflow 启动它。`;
        return { success: false as const, message };
      }
      const endless = steps.find(({ agentId }) => startsWorkflows(agentId));
      if (endless) {
        const message = `步骤 "${endless.stepId}" 的 ${endless.agentId} 自己会启动工作流，不能作为工作流的一步。请换一个 agent，例如 "viral-writer"。`;
        return { success: false as const, message };
      }
      // Must come before the check for film documents, which builds a file name from the id.
      const odd = steps.find(({ stepId }) => !isPlainName(stepId));
      if (odd) {
        const message = `stepId ${JSON.stringify(odd.stepId)} 不能作文件名。请只用一个普通的名字，不带路径，例如 "article-notes"。`;
        return { success: false as const, message };
      }
      const project = await readProjectById(projectId);
      // An id "notes" is checked as "notes.md", the file that the step would write. In a project
      // of the kind "article" such names are allowed.
      const taken = steps.find(({ stepId }) => isFilmDocument(`${stepId}.md`));
      if (taken && project && project.pipelineKind !== 'article') {
        const message = `步骤 "${taken.stepId}" 会写进影片的文档 ${taken.stepId}.md。请换一个 stepId，例如 "article-${taken.stepId}"。`;
        return { success: false as const, message };
      }
      const sourceStageId = requestContext.text('stageId') ?? 'orchestrator';
      // Does nothing until `setTextsAside` has answered, so the `catch` can call it whichever of
      // the two steps failed.
      let putBack = async () => {};
      try {
        const stepIds = steps.map(({ stepId }) => stepId);
        // Has to be done before the dispatch: the run works on its own afterwards, and its steps
        // write files under these same names.
        putBack = await setTextsAside(projectId, stepIds);
        const plan = { workflowId, projectId, topic, sourceStageId, steps };
        // Resolves with the id of a run that has started, not finished, hence the status
        // "dispatched" below.
        const runId = await dispatch(plan, { composerModel: requestContext.text('composerModel') });
        const names = steps.map(({ stepId }) => stepId).join(' → ');
        const message = `Workflow ${workflowId} dispatched (runId=${runId}). Steps: ${names}.`;
        return { success: true as const, runId, status: 'dispatched', message };
      } catch (error) {
        // A failure to put the texts back is only logged, so that the model still gets the error
        // that stopped the dispatch.
        await putBack().catch(console.warn);
        return { success: false as const, message: messageOf(error) };
      }
    },
  });
}
