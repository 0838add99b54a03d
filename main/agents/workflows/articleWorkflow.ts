import { basename } from 'node:path';
import { ARTICLE_WORKFLOW } from '../../../common/workflow';
import { defineWorkflow } from '../../../platform/agents';
import { readTextIfThere } from '../../../platform/files';
import { attachFile, describePictures } from '../../chat';
import { resolveSafePath } from '../../projects';
import { appendStepText, type PlannedSteps, runPlannedSteps, type StepAtWork } from './runPlannedSteps';

const STEPS: PlannedSteps = {
  workflowId: ARTICLE_WORKFLOW,
  // The agent sees the refusal and goes on without.
  questions: 'decline',
  maxSteps: () => 10,
  outputOf: ({ stepId }, { projectId }) => resolveSafePath(projectId, `${stepId}.md`),
  promptOf: ({ stepId, prompt }) =>
    `${prompt}\n\n你的回复就是文件 ${stepId}.md 的全部内容：正文直接写在回复里，开头和结尾不加说明。不用提交或保存。`,
  execute: async (work, askAgent) => appendStepText(work, await askAgent(await describeNotes(work))),
};

/** What the user has brought, such as the PDF to write about, and what the steps before this one have found out. */
async function describeNotes({ place, context }: StepAtWork): Promise<string> {
  const files = Object.values(context.state.stepOutputPaths ?? {});
  const notes = files.map(async (file) => attachFile(basename(file), (await readTextIfThere(file)) ?? ''));
  const brought = await describePictures(place.projectId);
  return [brought, ...(await Promise.all(notes))].filter(Boolean).join('\n\n');
}

/** Has agents write the parts of a text, a Markdown file each. */
export function createArticleWorkflow() {
  return defineWorkflow({
    id: STEPS.workflowId,
    steps: [{ id: 'execute-article-steps', execute: (context) => runPlannedSteps(context, STEPS) }],
  });
}
