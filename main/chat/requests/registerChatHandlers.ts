/*
 * Single entry point that wires the chat's requests to the services. It hands the same bundle to
 * the registering functions for runs, answers and history, and adds the upload of histories
 * itself, which needs no more than the sessions' database.
 */
import { IPC_CHANNELS, ipcOk } from '../../../bridge';
import { answer, registerIpcHandler } from '../../requests';
import type { ChatServices } from './ChatServices';
import { registerAnswerHandlers } from './registerAnswerHandlers';
import { registerHistoryHandlers } from './registerHistoryHandlers';
import { registerRunHandlers } from './registerRunHandlers';
import { uploadChatHistory } from './uploadChatHistory';

/** All that windows ask of the chats, but for the streams of workflows. */
export function registerChatHandlers(services: ChatServices): void {
  registerRunHandlers(services);
  registerAnswerHandlers(services);
  registerHistoryHandlers(services);
  registerIpcHandler(
    IPC_CHANNELS.chat.uploadHistory,
    answer('Failed to upload chat history', async () =>
      ipcOk(await uploadChatHistory(services.chat.sessions.database)),
    ),
  );
}
