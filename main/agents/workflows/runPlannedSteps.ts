import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import { messageOf } from '../../../common/errors';
import { episodeOf, type Place, wholeSeries } from '../../../common/project';
import { type Answer, RequestContext, type RunOptions, type StepContext } from '../../../platform/agents';
import { readTextIfThere, withKeyedLock, writeFileAtomic } from '../../../platform/files';
import { explainCutText, STEP_START_KIND, tellWhoPays } from '../../chat';
import { describeEpisode, getProjectContextFields } from '../../instructions';
import { assertProjectFolder, findPlace, readProjectById } from '../../projects';
import { setContextWorkflowStep, type WorkflowStepIds } from '../../tools';
import { withModels } from '../llmConfig';
import { buildStreamOptions } from './buildStreamOptions';

const planStepSchema = z.object({
  stepId: z.string().min(1),
  agentId: z.string(),
  prompt: z.string().default(''),
  dependsOn: z.array(z.string()).default([]),
  /** Steps run one after another. */
  isAsync: z.literal(false).optional(),
});

/** The input of every workflow run. */
export const planSchema = z.looseObject({
  projectId: z.string().min(1),
  episodeId: z.string().optional(),
  topic: z.string().default(''),
  sourceStageId: z.string().default('orchestrator'),
  steps: z.array(planStepSchema),
});
export type PlanStep = z.infer<typeof planStepSchema>;

/** A medium that the run could not make. */
export interface NodeFailure {
  name: string;
  reason: string;
}

/** What a run remembers of its steps: a resumed one goes on behind the last that is done. */
export interface WorkflowState {
  completedSteps?: string[];
  /** By step id. */
  stepOutputPaths?: Record<string, string>;
  /** A resumed run stays with its episode, whichever the user looks at by then. */
  episodeId?: string;
  failedNodes?: NodeFailure[];
  /** Films made from words alone: the gateway has refused their pictures. */
  withoutPictures?: NodeFailure[];
  /** Why the last attempt at a step has failed. */
  failure?: string;
}

/** A planned step that is being done. */
export interface StepAtWork {
  step: PlanStep;
  ids: WorkflowStepIds;
  place: Place;
  /** The file that holds what came of it. */
  output: string;
  context: StepContext<WorkflowState>;
  /** What the agent's tools know of the step. */
  requestContext: RequestContext;
}

/**
 * Has the agent do its part, and answers its last word. `more` is added to what the plan tells it. Once `isDone` says so
 * after a step, nobody asks it for a last word, which would cost as much as the work. `onRun` hears of the agent's run
 * before it has done anything.
 */
export type AskAgent = (
  more?: string,
  watch?: { isDone?(): Promise<boolean>; onRun?(runId: string): void },
) => Promise<Answer>;

/** In what the workflows differ. */
export interface PlannedSteps {
  workflowId: string;
  /** What becomes of a question of the agent's tools: nobody is there to answer. */
  questions: NonNullable<RunOptions['questions']>;
  maxSteps(step: PlanStep): number;
  /** Throws for a step whose file would lie outside of the project. */
  outputOf(step: PlanStep, place: Place): string;
  /** Whether the steps work on one episode of a series, not on the whole. */
  isPerEpisode?: boolean;
  /** More of the request context. */
  facts?: Record<string, string>;
  promptOf?(step: PlanStep, state: WorkflowState): string;
  /** The whole step: the agent's part, and what belongs around it. */
  execute(work: StepAtWork, askAgent: AskAgent): Promise<void>;
}

/** Has one agent after the other do its step of the plan, each in the chat of its stage. */
export async function runPlannedSteps(context: StepContext<WorkflowState>, kind: PlannedSteps) {
  const { writer, state, setState, runtime } = context;
  if (!writer) throw new Error('Workflow writer unavailable');
  const plan = planSchema.parse(context.input);
  const { projectId, topic, sourceStageId, steps } = plan;
  const project = await readProjectById(projectId);
  const fields = getProjectContextFields(project, topic);
  const composerModel = context.requestContext.text('composerModel') ?? project?.chatModel?.trim();
  const place = kind.isPerEpisode
    ? await findPlace(projectId, state.episodeId ?? plan.episodeId)
    : wholeSeries(projectId);
  const episodeId = episodeOf(place);
  if (episodeId && !state.episodeId) await setState({ ...state, episodeId });

  for (const step of steps) {
    const { stepId, agentId } = step;
    if (state.completedSteps?.includes(stepId)) continue;
    const output = kind.outputOf(step, place);
    const agent = runtime.getAgent(agentId);
    if (!agent) throw new Error(`Workflow agent not found: ${agentId}`);
    await writer.write({ kind: STEP_START_KIND, stepId, agentId });

    const ids = { workflowId: kind.workflowId, runId: context.runId, stepId };
    // Two episodes may be worked on at the same time.
    const thread = [projectId, sourceStageId, stepId, ...(episodeId ? [episodeId] : [])].join('/');
    const facts = {
      ...kind.facts,
      projectId,
      stageId: sourceStageId,
      threadId: thread,
      episodeId,
      composerModel,
    };
    const requestContext = new RequestContext(Object.entries(facts).filter(([, value]) => value));
    setContextWorkflowStep(requestContext, ids);
    const work: StepAtWork = { step, ids, place, output, context, requestContext };
    const turnsOf = `${context.runId}/${stepId}/`;
    const askAgent: AskAgent = async (more, { isDone, onRun } = {}) => {
      const { systemMessages, ...options } = await buildStreamOptions(
        agentId,
        kind.maxSteps(step),
        projectId,
        fields,
        runtime.tools,
      );
      const prompt = kind.promptOf?.(step, state) ?? step.prompt;
      const content = [prompt, more, episodeId && describeEpisode(episodeId, project)]
        .filter(Boolean)
        .join('\n\n');
      const run = await agent.stream([...systemMessages, { role: 'user', content }], {
        ...options,
        requestContext,
        // The tasks of earlier runs are old by now; a resumed one knows what it has done, and is asked anew.
        memory: { thread, resource: projectId, turn: `${turnsOf}${randomUUID()}`, turnsOf },
        questions: kind.questions,
        onIteration: async () => ((await isDone?.()) ? { continue: false } : undefined),
      });
      onRun?.(run.runId);
      if (!run.fullStream) throw new Error(`Agent ${agentId} returned no stream`);
      await writer.pipe(run.fullStream);
      return run.answer();
    };
    let isTold = false;
    const askWithModels: AskAgent = (...wanted) =>
      withModels(composerModel, async () => {
        const text = isTold ? '' : tellWhoPays();
        isTold ||= text !== '';
        if (text) await writer.write({ type: 'text-delta', payload: { text } });
        return askAgent(...wanted);
      });
    try {
      await kind.execute(work, askWithModels);
    } catch (error) {
      // One that was interrupted has not failed, and remembers nothing more.
      await setState({ ...state, failure: messageOf(error) }).catch(() => undefined);
      throw error;
    }

    await setState({
      ...state,
      failure: undefined,
      completedSteps: [...(state.completedSteps ?? []), stepId],
      stepOutputPaths: { ...state.stepOutputPaths, [stepId]: output },
    });
  }
  return { projectId, status: 'completed' as const, outputPaths: state.stepOutputPaths ?? {} };
}

/**
 * Adds what an agent said last to the file of its step; a later run writes behind an earlier one. Throws when the text is
 * not whole.
 */
export async function appendStepText({ place, output }: StepAtWork, { text, end }: Answer): Promise<void> {
  const cut = explainCutText(end);
  if (cut) throw new Error(cut);
  await assertProjectFolder(place.projectId);
  // The editors save under the same lock.
  await withKeyedLock(output, async () => {
    const before = await readTextIfThere(output);
    await writeFileAtomic(output, before?.trim() ? `${before.trimEnd()}\n\n${text}` : text);
  });
}
