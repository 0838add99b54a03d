import type { Database } from '../../../platform/database';
import { getProjectsDir } from '../../projects';
import { WorkerClient } from '../../workers';
import type { ChatSessionWriter } from './ChatSessionWriter';
import { type ChatReadOps, type ChatReadResult, runChatSessionReadOp } from './readChatHistory';

/** What the reader thread is asked: the read itself, and where the projects lie by now. */
export type ChatReaderOps = {
  [Op in keyof ChatReadOps]: { args: { read: ChatReadOps[Op]; projectsDir: string }; data: ChatReadResult };
};

/** The thread in which histories are read, so that a long one does not hold up the main process. */
export const chatSessionReadWorkerClient = new WorkerClient<ChatReaderOps>({
  script: 'chatSessionReadWorker',
  name: 'Chat session read',
});

/**
 * Reads chat histories, in the reader thread once that is configured, and writes back what the read added to
 * them before it answers.
 */
export async function readChatSessions<Op extends keyof ChatReadOps>(
  { database, writer }: { database: Database; writer: ChatSessionWriter },
  op: Op,
  read: ChatReadOps[Op],
): Promise<ChatReadResult['histories']> {
  const { histories, dirty } = chatSessionReadWorkerClient.isConfigured()
    ? await readInThread(op, read)
    : await runChatSessionReadOp(database, op, read);
  for (const { messageId, parts, storedParts } of dirty) {
    writer.updateMessageParts(messageId, parts, storedParts);
  }
  return histories;
}

async function readInThread<Op extends keyof ChatReadOps>(
  op: Op,
  read: ChatReadOps[Op],
): Promise<ChatReadResult> {
  const whole: ChatReadResult = { histories: {}, dirty: [] };
  const add = ({ histories, dirty }: ChatReadResult) => {
    for (const [stage, messages] of Object.entries(histories)) {
      whole.histories[stage] ??= [];
      whole.histories[stage].push(...messages);
    }
    whole.dirty.push(...dirty);
  };
  add(await chatSessionReadWorkerClient.run(op, { read, projectsDir: getProjectsDir() }, add));
  return whole;
}
