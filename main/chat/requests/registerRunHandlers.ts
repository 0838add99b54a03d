/*
 * Starts, stops and reports on chat runs. A message for the orchestrator is queued and answered at
 * once, whereas one for another agent is answered only when its talk has ended, its chunks going
 * to the asking window meanwhile. Both pass through sendOff, which keeps a note by stream id until
 * the run exists, so that a stop arriving too early is remembered and carried out later.
 */
import { randomUUID } from 'node:crypto';
import { type AskOf, IPC_CHANNELS, ipcOk } from '../../../bridge';
import type { OrchestratorMessage, SupervisorStep } from '../../../bridge/requests/chat';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import { setForegroundProject } from '../runs/foregroundProject';
import { listPlanFilesBehind } from '../supervisor/planOrigins';
import type { ChatServices } from './ChatServices';
import { enqueueMessage } from './enqueueMessage';
import { readProjectFacts } from './readProjectFacts';

export function registerRunHandlers(services: ChatServices): void {
  const { chat: channels } = IPC_CHANNELS;
  const { chat, runs, directChats, mediaActivity } = services;
  /** Messages whose runs have not begun, by stream. A stop comes at any time. */
  const onTheirWay = new Map<string, { isStopped: boolean }>();

  registerIpcHandler(
    channels.enqueueOrchestratorRun,
    answer('Failed to enqueue orchestrator run', async (message) => ipcOk(await enqueue(message))),
  );
  registerIpcHandlerWithSender(
    channels.sendMessage,
    answer('Failed to send chat message', async (message, window) => {
      const { projectId, streamId = randomUUID() } = message;
      // The ids are filled in before queueing, so the stream id in the answer is the one the run
      // uses.
      if (message.agentId === 'orchestrator') return ipcOk(await enqueue(withIds({ ...message, streamId })));
      await sendOff(streamId, async (arrived) => {
        // The talk is started but not awaited yet. Were it awaited before arrived is called, a
        // stop during the reply would only set the early flag and never reach the running talk.
        const talk = directChats.sendMessage(
          { ...message, ...(await readProjectFacts(message)), streamId },
          {
            streamMessage: (chunk) => window.send(channels.onStreamMessage, chunk),
            toolApprovalRequest: (request) => window.send(channels.onToolApprovalRequest, request),
          },
        );
        arrived();
        await talk;
      });
      return ipcOk({ projectId, streamId });
    }),
  );
  registerIpcHandler(
    channels.abortStream,
    answer('Failed to abort chat stream', async ({ projectId, streamId }) => {
      // While the entry exists there may be no run to abort, so the stop is just noted; sendOff
      // acts on it. Later stops go to the services directly.
      const early = onTheirWay.get(streamId);
      if (early) early.isStopped = true;
      else await stop(streamId);
      return ipcOk({ projectId });
    }),
  );

  registerIpcHandler(channels.setForegroundProject, ({ projectId }) => {
    setForegroundProject(projectId);
    return ipcOk({ projectId });
  });
  registerIpcHandler(channels.getProjectRunStates, () => {
    // A set, since a project can have both a run and media activity and should be listed once.
    const ids = new Set([...runs.getKnownProjectIds(), ...mediaActivity.getActiveProjectIds()]);
    return ipcOk({ states: [...ids].map((id) => runs.getState(id)) });
  });
  registerIpcHandler(channels.syncProjectRunState, ({ projectId }) => {
    const sync = runs.getSyncPayload(projectId);
    // Open agent replies hang on the active run, so without one the list is empty. A project
    // without a sync payload gets that missing value back as it is.
    const agentReplies = sync?.activeRunId ? chat.workflowMessages.listOpen(sync.activeRunId) : [];
    return ipcOk(sync && { ...sync, agentReplies });
  });
  registerIpcHandler(
    channels.estimateContextUsage,
    answer('Failed to estimate context usage', async (request) =>
      ipcOk(await services.contextUsage.estimate(request)),
    ),
  );
  registerIpcHandler(
    channels.planFilesBehind,
    answer('Failed to compare the plan files', async ({ projectId, episodeId }) =>
      ipcOk({ files: await listPlanFilesBehind(projectId, episodeId) }),
    ),
  );

  registerIpcHandler(
    channels.listSuspendedRuns,
    answer('Failed to list suspended runs', async ({ projectId }) =>
      ipcOk({ runs: await runs.listSuspended(projectId) }),
    ),
  );
  registerIpcHandler(
    channels.supervisorResume,
    answer('Failed to resume supervisor run', async ({ runId, projectId, resumeData }) => {
      const { status } = await runs.resumeAfterSupervisorSuspend(runId, resumeData);
      return ipcOk({ projectId, runId, status });
    }),
  );
  registerIpcHandler(
    'chat:supervisorSteps',
    answer('Failed to get supervisor steps', ({ projectId }) => {
      // Only the 50 newest steps are returned, latest first.
      const { rows } = chat.sessions.database.execute<SupervisorStep>({
        sql: `SELECT run_id AS runId, agent_id AS agentId, status, created_at AS createdAt,
                completed_at AS completedAt, error
              FROM supervisor_run_steps WHERE project_id = ? ORDER BY created_at DESC LIMIT 50`,
        args: [projectId],
      });
      return ipcOk({ steps: rows });
    }),
  );

  function enqueue(message: OrchestratorMessage) {
    const { projectId, streamId } = message;
    return sendOff(streamId, async (arrived) => {
      const { queued } = await enqueueMessage(runs, message);
      arrived();
      return { projectId, streamId, queued };
    });
  }

  /** A stop that comes while the message is on its way ends its run as soon as there is one, before it does anything. */
  async function sendOff<Answer>(
    streamId: string,
    send: (arrived: () => void) => Promise<Answer>,
  ): Promise<Answer> {
    // Order of events for an early stop: the entry is set, abortStream flips isStopped, the send
    // reaches its run and calls arrived, the entry is removed and stop runs. If the send throws
    // before that, no stop follows.
    const way = { isStopped: false };
    onTheirWay.set(streamId, way);
    try {
      return await send(() => {
        onTheirWay.delete(streamId);
        if (way.isStopped) void stop(streamId);
      });
    } finally {
      // Covers a send that failed before arriving. The comparison spares the entry of a second
      // message sent under the same stream id, which has replaced this one in the map.
      if (onTheirWay.get(streamId) === way) onTheirWay.delete(streamId);
    }
  }

  // A stream id does not tell which kind of chat it belongs to, so both services are asked to
  // abort.
  async function stop(streamId: string): Promise<void> {
    directChats.abort(streamId);
    await runs.abort(streamId);
  }
}

/**
 * Ids that the page has already given are kept; new ones are made only for those left out.
 */
function withIds(message: AskOf<'chat:sendMessage'> & { streamId: string }): OrchestratorMessage {
  const { userMessageId = randomUUID(), assistantMessageId = randomUUID() } = message;
  return { ...message, userMessageId, assistantMessageId };
}
