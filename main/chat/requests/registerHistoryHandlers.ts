/*
 * Answers requests to read, recover, revert and delete chat histories. Reads go straight to the
 * sessions, while removals go through functions that get the whole bundle of services. A revert
 * also touches the project's record: it marks later pipeline steps stale and tells the asking
 * window how the pipeline now stands.
 */
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler, registerIpcHandlerWithSender } from '../../requests';
import type { ChatServices } from './ChatServices';
import { markLaterPipelineStepsStale } from './markLaterPipelineStepsStale';
import { deleteChat, deleteChatMessage, revertChat } from './takeBackMessages';

export function registerHistoryHandlers(services: ChatServices): void {
  const { chat: channels, pipeline } = IPC_CHANNELS;
  const { sessions } = services.chat;
  registerIpcHandler(
    channels.getHistory,
    answer('Failed to get chat history', async ({ projectId, stageId }) =>
      ipcOk(await sessions.getHistory(projectId, stageId)),
    ),
  );
  // Whatever the request holds besides the two ids is gathered into one object and passed on as
  // the piece to read.
  registerIpcHandler(
    channels.getProjectHistories,
    answer('Failed to get project chat histories', async ({ projectId, stageIds, ...piece }) =>
      ipcOk({ histories: await sessions.getProjectHistories(projectId, stageIds, piece) }),
    ),
  );
  registerIpcHandler(
    channels.getHistorySince,
    answer('Failed to get chat history since', async ({ projectId, stageId, afterSortOrder }) =>
      ipcOk(await sessions.getHistorySince(projectId, stageId, afterSortOrder)),
    ),
  );
  // With nothing to recover the answer is still a success, with null as its data.
  registerIpcHandler(
    channels.recoverOrchestratorHistory,
    answer('Failed to recover orchestrator history', async ({ projectId }) =>
      ipcOk((await services.chat.recoverOrphanedReply(projectId)) ?? null),
    ),
  );
  registerIpcHandler(channels.compact, ({ projectId }) => ipcOk({ projectId }));
  registerIpcHandlerWithSender(
    channels.revert,
    answer('Failed to revert chat session', async ({ projectId, stageId, messageId, scope }, window) => {
      // The messages go first. If that throws, the pipeline stays as it was and no progress is
      // sent.
      await revertChat(services, { projectId, stageId, messageId, scope });
      const data = await markLaterPipelineStepsStale(projectId);
      // The progress event goes out before the reply, and only to the window that asked for the
      // revert.
      window.send(pipeline.onProgress, { type: 'progress', step: data.currentStep, data });
      return ipcOk({ projectId, messageId });
    }),
  );
  registerIpcHandler(
    channels.delete,
    answer('Failed to delete chat session', async ({ projectId, stageId }) => {
      await deleteChat(services, projectId, stageId);
      return ipcOk({ projectId });
    }),
  );
  registerIpcHandler(
    channels.deleteMessage,
    answer('Failed to delete chat message', async ({ projectId, stageId, messageId }) => {
      await deleteChatMessage(services, { projectId, stageId, messageId });
      return ipcOk({ projectId, messageId });
    }),
  );
}
