/*
 * Builds the services behind the chats around one database, one memory and one sender to the
 * windows. The supervisor and the run service work on the same chat service, so they share its
 * sessions and replies. Building connects the run notices; start then restores the runs and links
 * the task queue to the chats, and the function it answers undoes those links and closes the runs.
 */
import { AGENT_LOOP_WORKFLOW, type Memory } from '../../platform/agents';
import type { Database } from '../../platform/database';
import { sendToAllWindows } from '../requests';
import { taskQueueService } from '../tasks';
import { ContextUsageEstimator, type ContextUsageServices } from './contextUsage/ContextUsageEstimator';
import type { ChatServices } from './requests/ChatServices';
import { projectMediaActivityService } from './runs/ProjectMediaActivityService';
import { ProjectOrchestratorRunService } from './runs/ProjectOrchestratorRunService';
import { notifyOrchestratorAwaitingUser, notifyOrchestratorRunFinished } from './runs/runNotices';
import type { AgentAccess } from './sessions/agentAccess';
import { ChatService } from './sessions/ChatService';
import { DirectChats } from './sessions/DirectChats';
import { abortSupervisorSteps } from './sessions/runSteps';
import { createSupervisor } from './supervisor/createSupervisor';
import type { SupervisorServices } from './supervisor/types';

/** The agents, and what belongs to them, as the chats use them. */
export interface ChatAgents
  extends AgentAccess,
    Pick<SupervisorServices, 'getOrchestrator' | 'describeToolServers' | 'checkCanvas' | 'listRuns'>,
    Pick<ContextUsageServices, 'getToolServerTools'> {
  database: Database;
  memory: Memory;
  /** The projects for which a workflow makes something now. */
  listProjectsAtWork?(): string[];
}

/** The chats of the program. `start` comes before any window asks; it answers the way to end them. */
export function createChatServices(
  agents: ChatAgents,
  send: typeof sendToAllWindows = sendToAllWindows,
): ChatServices & { start(): Promise<() => Promise<void>> } {
  const { database, memory } = agents;
  const chat = new ChatService(database, send);
  const directChats = new DirectChats(chat.sessions, agents);
  const runs = new ProjectOrchestratorRunService({
    supervisor: createSupervisor({ ...agents, send, chat }),
    replies: chat.replies,
    send,
    listWaitingProjects: async () => {
      const rows = await memory.storage.workflows.list({ workflowName: AGENT_LOOP_WORKFLOW });
      // A project can have several stored loops and must be listed once; rows without an owner are
      // dropped. The owners p1, p1 and an empty one give p1.
      return [...new Set(rows.map(({ resourceId }) => resourceId))].filter(Boolean);
    },
    // The agent gives up first. If that fails, the steps keep their state and the error reaches
    // the caller.
    giveUp: async (runId) => {
      await agents.getOrchestrator().giveUp(runId);
      abortSupervisorSteps(database, runId);
    },
    getMediaTaskCount: (projectId) => projectMediaActivityService.getCount(projectId),
    listProjectsAtWork: agents.listProjectsAtWork,
  });
  // Connected before start restores anything, so that a notice raised during the restore finds its
  // listener. Nobody waits for the notices.
  runs.onAwaitingUser((projectId) => void notifyOrchestratorAwaitingUser(projectId));
  runs.onRunFinished((event) => void notifyOrchestratorRunFinished(event));

  return {
    chat,
    runs,
    directChats,
    memory,
    mediaActivity: projectMediaActivityService,
    contextUsage: new ContextUsageEstimator(agents),
    async start() {
      await runs.restore();
      // Each of these calls answers the way to undo it.
      const ends = [
        projectMediaActivityService.start(taskQueueService),
        projectMediaActivityService.onProjectActivity((ids) => ids.forEach((id) => void runs.sendState(id))),
        taskQueueService.registerTaskCompleteHook((task) => chat.addRenderReadyNotice(task)),
      ];
      // The links to the task queue are cut before the runs close, so that a task that finishes
      // late does not reach a run service on its way out.
      return async () => {
        for (const end of ends) end();
        await runs.close();
      };
    },
  };
}
