import { randomUUID } from 'node:crypto';
import { type ChatMessage, normalizeMessageParts } from '../../../common/chat';
import { isSeriesWorkspace, resolveRoutableEpisodeId } from '../../../common/series';
import { readProjectById } from '../../projects';
import { readDiskMilestoneParts } from '../history/backfillPhaseMilestones';
import { type ChatSessions, isOrchestratorReply } from './ChatSessions';

/**
 * A run that was lost leaves a question without a reply, but perhaps plan files. Then a reply that shows these is
 * added and answered.
 */
export async function recoverOrphanedReply(
  sessions: ChatSessions,
  projectId: string,
): Promise<ChatMessage | undefined> {
  const hasReply = async () => {
    const messages = await sessions.getHistory(projectId, 'topic');
    const question = messages.findLastIndex(({ role }) => role === 'user');
    return question < 0 || messages.slice(question + 1).some(isOrchestratorReply);
  };
  if (await hasReply()) return undefined;
  const project = await readProjectById(projectId);
  const episodeId = project && isSeriesWorkspace(project) ? resolveRoutableEpisodeId(project) : undefined;
  const parts = normalizeMessageParts(await readDiskMilestoneParts(projectId, episodeId));
  // A second window may have asked for the same meanwhile.
  if (!parts?.length || (await hasReply())) return undefined;
  const reply: ChatMessage = {
    id: randomUUID(),
    role: 'assistant',
    content: '',
    parts,
    timestamp: new Date().toISOString(),
    workflowAgentId: 'orchestrator',
  };
  sessions.upsertMessageInSession(projectId, 'topic', reply);
  return reply;
}
