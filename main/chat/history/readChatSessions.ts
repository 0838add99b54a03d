import { countChanges, type Database } from '../../../platform/database';
import { chatSessionReadWorkerClient } from './ChatSessionReadWorkerClient';
import type { ChatSessionWriter } from './ChatSessionWriter';
import { type ChatReadOps, type ChatReadResult, runChatSessionReadOp } from './chatSessionReadLogic';

/**
 * Reads chat histories, in the reader thread once that is configured, and writes back what the read added to
 * them before it answers.
 */
export async function readChatSessions<Op extends keyof ChatReadOps>(
  { database, writer }: { database: Database; writer: ChatSessionWriter },
  op: Op,
  args: ChatReadOps[Op],
): Promise<ChatReadResult['histories']> {
  const before = countChanges(database);
  const { histories, dirty } = chatSessionReadWorkerClient.isConfigured()
    ? await chatSessionReadWorkerClient.run(op, args)
    : await runChatSessionReadOp(database, op, args);
  // A reply that streams may have been saved anew meanwhile. Then the next read adds the same again.
  if (countChanges(database) === before) {
    for (const { messageId, parts } of dirty) writer.updateMessageParts(messageId, parts);
  }
  return histories;
}
