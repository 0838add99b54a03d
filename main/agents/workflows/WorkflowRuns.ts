import { join } from 'node:path';
import type { AnswerOf } from '../../../bridge';
import type { WorkflowStart } from '../../../bridge/requests/workflows';
import { messageOf } from '../../../common/errors';
import { tryParseJson } from '../../../common/json';
import { stageDocumentFileName } from '../../../common/pipeline';
import {
  belongsTo,
  episodeOf,
  goesWith,
  type Place,
  type PlaceFields,
  placeAtWork,
  placeFields,
  placeOf,
  wholeSeries,
} from '../../../common/project';
import { type BackgroundTask, isMediaTaskType, UNFINISHED } from '../../../common/tasks';
import { GENERATE_WORKFLOW, type WorkflowPlan, type WorkflowRunSummary } from '../../../common/workflow';
import type { AgentRuntime, WorkflowRun } from '../../../platform/agents';
import type { Database } from '../../../platform/database';
import { readTextIfThere, withKeyedLock } from '../../../platform/files';
import {
  type ActiveWorkflowRelay,
  type ChatService,
  dispatchWorkflow,
  keepApproval,
  mapWorkflowSnapshotStatus,
  readUserWords,
  reconcileWorkflowRuns,
  WorkflowRelays,
  type WorkflowRunIndexEntry,
} from '../../chat';
import { readCutTime } from '../../compositions';
import { fileOf, getProjectDir, readProjectById } from '../../projects';
import { explainFailure, sendToAllWindows, translateMain } from '../../requests';
import { taskQueueService } from '../../tasks';
import { inOrderOfAgents, ordersPaidMedia, startsWorkflows, TOOL_SETS } from '../../tools';
import { findCanvasObstacle, findNothingToDo } from './findCanvasObstacle';
import { buildVideoProductionGeneratePlan, type Wish } from './generateWorkflow';
import { WorkflowIndexService } from './WorkflowIndexService';

/** The source of runs that are started from the notice that the canvas is ready. */
const CANVAS_CARD = 'canvas-ready-card';

export interface WorkflowRunServices {
  runtime: AgentRuntime;
  /** The memory database. */
  database: Database;
  chat: Pick<ChatService, 'workflowMessages' | 'sessions'>;
  send?: typeof sendToAllWindows;
  /** Hears of each project whose runs begin, wait or end. */
  onChange?(projectId: string): void;
  /** Hears how a run has ended by itself. */
  onEnd?(projectId: string, outcome: 'completed' | 'failed'): void;
}

/** The workflow runs of all projects: how they start, wait, go on and end. */
export class WorkflowRuns {
  readonly index: WorkflowIndexService;
  private readonly relays: WorkflowRelays;
  private removeHooks: (() => void)[] = [];

  constructor(private readonly services: WorkflowRunServices) {
    const { database, chat, send = sendToAllWindows, onChange, onEnd } = services;
    const { workflowMessages } = chat;
    this.index = new WorkflowIndexService(database, onChange);
    this.relays = new WorkflowRelays({ workflowMessages, index: this.index, send, onEnd });
  }

  /**
   * Sees what has become of the runs that the last process left behind, and lets finished tasks resume theirs. Call it
   * before the queue opens.
   */
  async start(): Promise<void> {
    for (const entry of this.index.listUnfinished()) {
      // One that has left nothing behind never began.
      if (!(await this.settle(entry))) this.index.updateStatus(entry.id, 'failed');
    }
    this.removeHooks = [
      taskQueueService.registerTaskCompleteHook((task) => this.resumeAfter(task)),
      taskQueueService.registerQueueOpenHook(() => this.holdWaitingMedia()),
      // Also what a service has only now refused for a while.
      taskQueueService.registerTaskQueuedHook((task) => this.holdIfStopped(task)),
    ];
  }

  stop(): void {
    for (const remove of this.removeHooks) remove();
  }

  /** The end of the program stops a run as a pause does: what it has not sent yet is ordered when it goes on. */
  private holdWaitingMedia(): void {
    for (const task of taskQueueService.getQueue({ status: 'queued' })) this.holdIfStopped(task);
  }

  private holdIfStopped({ id, type, runId }: BackgroundTask): void {
    const run = runId && isMediaTaskType(type) && this.index.getById(runId);
    if (run && ['suspended', 'canceled'].includes(run.status)) void taskQueueService.takeBack(id);
  }

  list(projectId: string): Promise<WorkflowRunSummary[]> {
    const snapshots = this.services.runtime.storage.workflows;
    return reconcileWorkflowRuns({ index: this.index, snapshots }, projectId);
  }

  /** What the runs that a chat has started are writing now. */
  listStreams(projectId: string, sourceStageId: string): ActiveWorkflowRelay[] {
    // The card with the button for the media stands in the chat of the topic.
    const sources = sourceStageId === 'topic' ? ['topic', CANVAS_CARD] : [sourceStageId];
    return sources.flatMap((source) => this.relays.listActive(projectId, source));
  }

  /** Starts a run that the windows follow, and answers its id. */
  async dispatch(plan: WorkflowPlan, options?: { composerModel?: string }): Promise<string> {
    const { runtime } = this.services;
    const unknown = plan.steps.find(({ agentId }) => !runtime.getAgent(agentId));
    if (unknown) {
      const isStep = (id: string) => runtime.getAgent(id) && !ordersPaidMedia(id) && !startsWorkflows(id);
      const known = Object.keys(TOOL_SETS).filter(isStep);
      throw new Error(`There is no agent "${unknown.agentId}". There are: ${known.join(', ')}.`);
    }
    const getWorkflow = (id: string) => this.services.runtime.getWorkflow(id);
    return dispatchWorkflow({ getWorkflow, index: this.index, relays: this.relays }, plan, options);
  }

  /** Has the media of a canvas made, unless a run does so already: they are paid for. */
  startAssetGeneration(
    { projectId, episodeId }: PlaceFields,
    sourceStageId = CANVAS_CARD,
  ): Promise<WorkflowStart> {
    const refuse = (error: string): WorkflowStart => ({ success: false, error });
    return withGenerationLock(projectId, async () => {
      const project = await readProjectById(projectId);
      if (!project) return refuse(translateMain('chatRuns.projectMissing'));
      const place = placeOf({ ...project, id: projectId }, episodeId);
      const obstacle = await findCanvasObstacle(place);
      if (obstacle) return refuse(obstacle);
      if (await this.isGenerating(placeFields(place), ['running', 'suspended'])) {
        return refuse(translateMain('chatRuns.alreadyGenerating'));
      }
      const idle = await findNothingToDo(place);
      if (idle) return refuse(idle);
      // Who has the plan made into a film approves of it.
      await keepApproval(placeFields(place), { isOpen: false }).catch(console.warn);
      return this.dispatchVideoProductionGenerate(
        buildVideoProductionGeneratePlan(project, place, sourceStageId, await this.readWishes(place)),
      );
    });
  }

  /** The editor works by what was planned, and by what the user has said since. */
  private async readWishes(place: Place): Promise<Wish[]> {
    const { projectId } = place;
    const cutAt = (await readCutTime(place)) ?? 0;
    const words = await readUserWords(this.services.chat.sessions, projectId);
    const isElsewhere = (episodeId?: string) => episodeId !== undefined && episodeId !== episodeOf(place);
    return words.map(({ text, saidAt, episodeId }) => ({
      text,
      isOld: saidAt < cutAt || isElsewhere(episodeId),
    }));
  }

  async dispatchVideoProductionGenerate(plan: WorkflowPlan): Promise<WorkflowStart> {
    const { workflowId, projectId } = plan;
    try {
      if (workflowId !== GENERATE_WORKFLOW) throw new Error(`Unexpected workflowId: ${workflowId}`);
      const composerModel = (await readProjectById(projectId))?.chatModel?.trim();
      const runId = await this.dispatch(plan, { composerModel });
      const message = `Workflow ${GENERATE_WORKFLOW} dispatched (runId=${runId}).`;
      return { success: true, runId, status: 'dispatched', message };
    } catch (error) {
      const message = explainFailure(error);
      return { success: false, error: message, message };
    }
  }

  /** Runs a plan that nobody follows, and answers how it ended. */
  async create(plan: WorkflowPlan): Promise<AnswerOf<'workflow:create'>> {
    const { workflowId, projectId } = plan;
    const workflow = this.services.runtime.getWorkflow(workflowId);
    if (!workflow) throw new Error(`Workflow not found: ${workflowId}`);
    const run = await workflow.createRun({ resourceId: projectId });
    const { runId } = run;
    const now = Date.now();
    this.index.create({
      id: runId,
      workflowId,
      projectId,
      status: 'running',
      plan: JSON.stringify(plan),
      createdAt: now,
      updatedAt: now,
    });
    const { status } = await run.start({ input: plan });
    this.index.updateStatus(runId, mapWorkflowSnapshotStatus(status));
    return { runId, status };
  }

  /** Ends a run for good, with its jobs. Answers whether there was one of the project to end. */
  async cancel(runId: string, projectId?: string): Promise<boolean> {
    const entry = this.index.getById(runId);
    if (!entry || (projectId !== undefined && entry.projectId !== projectId)) return false;
    const isCancelled = await this.reach(entry, (run) => run.cancel());
    await Promise.all((await this.listJobs(entry)).map(({ id }) => taskQueueService.cancel(id)));
    if (isCancelled) this.index.updateStatus(runId, 'canceled');
    return isCancelled;
  }

  /** For a project, or episodes, that go away: nothing is made for them, or paid, any more. */
  async endProject(projectId: string, episodeIds?: readonly string[]): Promise<void> {
    const gone = { projectId, episodeIds };
    const runs = this.index.listUnfinished().filter((entry) => {
      // One whose plan is damaged ends with its project, too.
      const { episodeId } = (tryParseJson(entry.plan) ?? {}) as Partial<PlaceFields>;
      return goesWith(gone, { projectId: entry.projectId, episodeId });
    });
    await Promise.all(runs.map(({ id }) => this.cancel(id)));
  }

  /** For all projects: what is stored of the runs goes away. */
  async endAll(): Promise<void> {
    await Promise.all(this.index.listUnfinished().map(({ id }) => this.cancel(id)));
  }

  /** As `cancel`, on the user's word: whatever the run was doing, it counts as cancelled, and what it wrote is gone. */
  async discard(runId: string): Promise<void> {
    const { workflowMessages } = this.services.chat;
    workflowMessages.cancelRun(runId);
    await this.cancel(runId);
    this.index.updateStatus(runId, 'canceled');
    await workflowMessages.deleteRun(runId);
  }

  /**
   * The step at work is repeated when the run goes on. What it has ordered comes home, but for the media that still wait
   * for their turn: those are ordered again then.
   */
  async suspend(runId: string): Promise<void> {
    const entry = this.index.getById(runId);
    if (!entry) return;
    // Else the jobs of a run that goes on at once would be taken for those of the stopped one.
    await withGenerationLock(entry.projectId, async () => {
      await this.reach(entry, async (run) => {
        const suspended = run.suspend();
        this.relays.pause(runId);
        await suspended;
        this.relays.announcePause(runId);
      });
      await this.settle(entry);
      const media = (await this.listJobs(entry)).filter(({ type }) => isMediaTaskType(type));
      await Promise.all(media.map(({ id }) => taskQueueService.takeBack(id)));
    });
  }

  /** Pauses all that runs for a project, in each of its episodes. Answers whether anything did. */
  async suspendProject(projectId: string): Promise<boolean> {
    // One that is just being started is among them.
    const runs = await withGenerationLock(projectId, () => this.list(projectId));
    const running = runs.filter(({ status }) => status === 'running');
    await Promise.all(running.map(({ id }) => this.suspend(id)));
    return running.length > 0;
  }

  /** The unfinished jobs of a run that has stopped. An order that its agent was just placing is among them. */
  private listJobs({ id, projectId }: WorkflowRunIndexEntry): Promise<BackgroundTask[]> {
    const list = async () => taskQueueService.getQueue({ runId: id, status: UNFINISHED });
    return inOrderOfAgents(projectId, list);
  }

  async resume(runId: string, options?: { step: string; data: unknown }): Promise<void> {
    const entry = this.index.getById(runId);
    if (!entry) throw new Error(`Workflow run not found: ${runId}`);
    if (entry.status === 'canceled') throw new Error(`Workflow run ${runId} cannot be resumed (canceled).`);
    if (entry.workflowId !== GENERATE_WORKFLOW) return this.goOn(entry, options);
    await withGenerationLock(entry.projectId, async () => {
      if (await this.isGenerating(JSON.parse(entry.plan), ['running'])) {
        throw new Error(translateMain('chatRuns.alreadyGenerating'));
      }
      await this.goOn(entry, options);
    });
  }

  private async goOn(entry: WorkflowRunIndexEntry, options?: { step: string; data: unknown }): Promise<void> {
    const run = await this.find(entry);
    this.index.updateStatus(entry.id, 'running');
    try {
      const { fullStream } = await run.resume(options);
      if (fullStream) void this.relays.consume(fullStream, JSON.parse(entry.plan), entry.id);
    } catch (error) {
      await this.settle(entry);
      throw error;
    }
  }

  private async isGenerating(place: PlaceFields, states: WorkflowRunSummary['status'][]): Promise<boolean> {
    const runs = await this.list(place.projectId);
    return runs.some(
      ({ workflowId, status, plan }) =>
        workflowId === GENERATE_WORKFLOW &&
        states.includes(status) &&
        // A run of an earlier version does not say on which episode it works: it may be any.
        (!place.episodeId || belongsTo(place, plan)),
    );
  }

  /** For tasks that a step has left its run to wait for. */
  private async resumeAfter(task: BackgroundTask): Promise<void> {
    const { id, workflowId, runId, stepId, resumeLabel, result, status } = task;
    if (!workflowId || !runId || !stepId || !resumeLabel) return;
    if (!this.index.getById(runId)) {
      console.warn(`[Workflow] Cannot resume task ${id}: run ${runId} not found`);
      return;
    }
    if (status !== 'completed') console.warn(`[Workflow] Run ${runId} goes on with task ${id}: ${status}`);
    await this.resume(runId, { step: stepId, data: { taskId: id, result, status } }).catch((error) =>
      console.error(`[Workflow] Run ${runId} was not resumed after task ${id}:`, error),
    );
  }

  /** The live run, else the run as it was stored last. */
  private async find({ id, workflowId }: WorkflowRunIndexEntry): Promise<WorkflowRun> {
    const workflow = this.services.runtime.getWorkflow(workflowId);
    if (!workflow) throw new Error(`Workflow not found: ${workflowId}`);
    return workflow.restoreRun(id);
  }

  /** Answers whether the run could be reached and did as it was told. */
  private async reach(entry: WorkflowRunIndexEntry, act: (run: WorkflowRun) => Promise<void>) {
    try {
      await act(await this.find(entry));
      return true;
    } catch (error) {
      console.warn('[Workflow]', messageOf(error));
      return false;
    }
  }

  /** Brings the index in line with what is stored of the run. Answers whether anything is. */
  private async settle({ id, workflowId }: WorkflowRunIndexEntry): Promise<boolean> {
    const { workflows } = this.services.runtime.storage;
    const snapshot = await workflows.loadWorkflowSnapshot({ workflowName: workflowId, runId: id });
    if (snapshot) this.index.updateStatus(id, mapWorkflowSnapshotStatus(snapshot.status));
    return Boolean(snapshot);
  }
}

/** What a step has written. Nothing outside of the project is read. */
export async function readStepOutput(
  projectId: string,
  stepId: string,
): Promise<AnswerOf<'workflow:getStepOutput'>> {
  const fileName = stageDocumentFileName(stepId);
  const path = join(getProjectDir(projectId), fileName);
  try {
    const project = await readProjectById(projectId);
    // An episode has the files of its plan, and the project's own folder what was written for the whole of it.
    for (const place of [placeAtWork({ ...project, id: projectId }), wholeSeries(projectId)]) {
      const { absolutePath } = fileOf(place, fileName);
      const content = await readTextIfThere(absolutePath);
      if (content !== undefined) return { success: true, content, path: absolutePath };
    }
  } catch (error) {
    console.warn('[Workflow] The output of a step cannot be read:', messageOf(error));
  }
  return { success: false, content: '', path };
}

/** Two starts at once would both see that nothing runs, and pay for everything twice. */
function withGenerationLock<Result>(projectId: string, work: () => Promise<Result>): Promise<Result> {
  return withKeyedLock(`asset-generation:${projectId}`, work);
}
