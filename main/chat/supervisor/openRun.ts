/*
 * Assembles a supervisor run before it streams: its memory thread, the live reply with its
 * storage, the state shared by its delegations, and the options for the agent. openRun first
 * writes thread and project into the request context, then builds the run, then the delegations
 * that refer back to it, and last the options that hook those delegations into the agent loop. The
 * parts hold on to the same run object, so a runId that is set on it later reaches them all.
 */
import { toMilestoneChunk } from '../../../common/chat';
import {
  findStageByAgentId,
  normalizeAgentId,
  SUPERVISOR_MAX_STEPS,
  toSubAgentKey,
} from '../../../common/pipeline';
import type { PipelineKind } from '../../../common/project';
import { cutWithMark } from '../../../common/text';
import {
  RESOURCE_ID_KEY,
  type RequestContext,
  type RunOptions,
  THREAD_ID_KEY,
  unlessAborted,
} from '../../../platform/agents';
import { holdsSingleMedia } from '../../projects';
import { TOOL_IDS } from '../../tools';
import { LiveReply } from '../LiveReply';
import { readUserWords } from '../sessions/readUserWords';
import { agentStatusTracker } from '../status/AgentStatusTracker';
import { isStateNote } from './buildTurnMessages';
import { createCompletionScorers, judgeIteration } from './completion';
import { createPlanCoordinator } from './createPlanCoordinator';
import { DelegationStreamBridge } from './DelegationStreamBridge';
import { completeDelegation } from './delegation/completeDelegation';
import type { DelegationRun } from './delegation/DelegationRun';
import { resumeDelegation, startDelegation } from './delegation/startDelegation';
import type { RunAtWork } from './followRun';
import { resolveMemoryThread } from './resolveMemoryThread';
import { readRunContext } from './runContext';
import { SupervisorProgressTracker } from './SupervisorProgressTracker';
import { toReplyMessage } from './storeFinalReply';
import type { ReplyContent, SupervisorRunCallbacks, SupervisorServices } from './types';

/** Where a run works, and where its reply goes. */
export interface RunPlace {
  /**
   * Also the memory resource of the run, so its threads belong to the project.
   */
  projectId: string;
  stageId: string;
  /**
   * Goes into each request for a stage's approval.
   */
  streamId: string;
  /**
   * Handed to the delegations as replyId.
   */
  assistantMessageId: string;
  /** Missing for a run that goes on: it knows its own. */
  userMessageId?: string;
  /** As it is stored with the reply; a run that has begun knows its own. */
  episodeId?: string;
  stage?: string;
  /**
   * Missing counts as none.
   */
  activeSkills?: string[];
  /**
   * Decides which stage an agent's key stands for when delegated work is streamed.
   */
  pipelineKind?: PipelineKind;
}

/** Through these the user has told what he wants. */
const USERS_ANSWERS = [TOOL_IDS.confirmCreativeChoices, TOOL_IDS.confirmShortDramaAdaptation];

/** Messages of the orchestrator's conversation that a delegated agent is given. */
const MESSAGES_FOR_AGENTS = 12;
/** Letters of each earlier one for who builds the canvas: he works from the plan's files, and pays for them at each step. */
const LONGEST_FOR_CANVAS = 4_000;

/** Builds all that a run needs before its stream begins, from what its context says. */
export async function openRun(
  services: SupervisorServices,
  place: RunPlace,
  requestContext: RequestContext,
  callbacks: SupervisorRunCallbacks,
  begun?: ReplyContent,
): Promise<RunAtWork> {
  const { chat, database } = services;
  const { projectId, stageId, streamId } = place;
  const thread = resolveMemoryThread(database, projectId, stageId);
  // The thread goes in twice, under the agent platform's own key and under the plain name
  // threadId.
  const entries = { [THREAD_ID_KEY]: thread, [RESOURCE_ID_KEY]: projectId, threadId: thread };
  // This changes the caller's context object itself, and it comes before the context is read
  // below.
  for (const [key, value] of Object.entries(entries)) requestContext.set(key, value);

  const { episodeId } = readRunContext(requestContext);
  // Built without options and delegations, since those need the run's reply and callbacks first.
  // The runId starts empty and is read only when a closure runs.
  const run: Omit<RunAtWork, 'options' | 'delegations'> = {
    projectId,
    stageId,
    streamId,
    runId: '',
    agent: services.getOrchestrator(),
    memoryNotices: [],
    callbacks,
    reply: new LiveReply(
      {
        tell: callbacks.sendChunk,
        store: (reply) => {
          // Built anew at each store, so a reply that is stored before the run has an id carries
          // no workflowRunId, and a later one does.
          const message = {
            ...toReplyMessage({ ...place, episodeId }, reply),
            workflowRunId: run.runId || undefined,
          };
          chat.sessions.upsertMessageInSession(projectId, stageId, message);
        },
      },
      begun,
    ),
  };
  const delegations = await openDelegations(services, place, requestContext, run);
  // Object.assign fills the existing object. A spread copy would leave the closures above and in
  // openDelegations with the old object, whose runId stays empty.
  return Object.assign(run, {
    delegations,
    options: buildOptions(requestContext, delegations, { thread, turn: place.userMessageId }),
  });
}

async function openDelegations(
  services: SupervisorServices,
  { projectId, stageId, streamId, assistantMessageId, activeSkills = [], pipelineKind }: RunPlace,
  requestContext: RequestContext,
  run: Pick<RunAtWork, 'runId' | 'reply' | 'callbacks'>,
): Promise<DelegationRun> {
  const { chat, send, checkCanvas, listRuns } = services;
  const { callbacks } = run;
  // composerModel is taken out only to keep it from being spread into the delegations with the
  // other facts; planExecutionId goes to the plan coordinator alone.
  const { planExecutionId, composerModel: _, ...facts } = readRunContext(requestContext);
  const { episodeId } = facts;
  // An agent that has no stage in this kind of pipeline is counted to the stage of the run itself.
  const stageOf = (key: string) =>
    findStageByAgentId(normalizeAgentId(key), pipelineKind)?.stageId ?? stageId;
  return {
    projectId,
    ...facts,
    activeSkills,
    hasSingleMedia: !facts.isWholeSeries && (await holdsSingleMedia(projectId, episodeId)),
    replyId: assistantMessageId,
    signal: callbacks.signal,
    plan: await createPlanCoordinator({ projectId, planExecutionId, episodeId }),
    bridge: new DelegationStreamBridge({ projectId, episodeId }, chat.workflowMessages, stageOf),
    tracker: new SupervisorProgressTracker(projectId, chat.persistSupervisorStep),
    attempts: 0,
    begun: new Map(),
    retries: new Map(),
    changes: new Map(),
    isOnHold: false,
    summaryDue: false,
    tell: (runId, delegationPayload) =>
      send('chat:supervisorStream', {
        ...{ projectId, episodeId, stageId, runId },
        type: 'delegation',
        delegationPayload,
      }),
    // Reads the id at the time of the call, for it is still empty while this object is built.
    setActiveAgent: (key) => agentStatusTracker.setActiveAgent(run.runId, normalizeAgentId(key)),
    showMilestone: (milestone) => run.reply.add(toMilestoneChunk(milestone)),
    // The streamId comes after the request's own fields, so this run's stream wins over one named
    // there.
    approveStage: (request) =>
      unlessAborted(callbacks.signal, callbacks.approveStage({ ...request, streamId })),
    readWords: () => readUserWords(chat.sessions, projectId),
    // The service may be absent; no runs are reported then.
    listRuns: async () => (await listRuns?.(projectId)) ?? [],
    checkCanvas: async () => (await checkCanvas?.(projectId, episodeId)) ?? '',
  };
}

function buildOptions(
  requestContext: RequestContext,
  delegations: DelegationRun,
  memory: { thread: string; turn?: string },
): RunOptions {
  return {
    // What he did for earlier wishes is in the project's files, and costs more with every wish that he hears.
    memory: { ...memory, resource: delegations.projectId, callsOf: memory.turn, alsoCallsTo: USERS_ANSWERS },
    ownHistory: false,
    requestContext,
    maxSteps: SUPERVISOR_MAX_STEPS,
    delegation: {
      // The hooks, the iteration judge and the scorers share one delegations object, so what one
      // of them changes there the next one sees.
      onStart: (request) => startDelegation(delegations, request),
      onResume: async (request) => resumeDelegation(delegations, request),
      onComplete: (report) => completeDelegation(delegations, report),
      filterMessages: (messages, agentKey) => {
        // State notes go before the cut, so they take up no places: of 20 messages with 5 notes,
        // the agent gets the last 12 of the remaining 15.
        const kept = messages.filter(({ content }) => !isStateNote(content)).slice(-MESSAGES_FOR_AGENTS);
        if (toSubAgentKey(agentKey) !== 'assetGraphBuilder') return kept;
        // The latest message of the user stays whole whatever its length. It is found again by
        // identity, so an earlier message with the same text is still cut. Without a user message
        // all are cut.
        const present = kept.findLast(({ role }) => role === 'user');
        return kept.map((message) =>
          message === present
            ? message
            : { ...message, content: cutWithMark(message.content, LONGEST_FOR_CANVAS) },
        );
      },
    },
    onIteration: (report) => judgeIteration(delegations, report),
    scorers: createCompletionScorers(delegations),
    abortSignal: delegations.signal,
  };
}
