import {
  type ChatMessage,
  type MessagePart,
  parseRenderReady,
  type ZeravuraruRenderReady,
} from '../../../common/chat';
import { presentFields, textOf } from '../../../common/json';
import type { BackgroundTask } from '../../../common/tasks';
import { type Database, escapeLike } from '../../../platform/database';
import { MESSAGE_SELECT, rowToChatMessage } from '../history/chatSessionReadLogic';
import type { ChatSessions } from './ChatSessions';
import type { WorkflowMessages } from './WorkflowMessages';

const RENDER_TOOL = 'zeravuraru_render';

/**
 * Tells of a finished film in the reply that sent it to the renderer, once. Answers where; nothing when the task is no
 * finished render, or no reply started it.
 */
export function addRenderReadyNotice(
  { sessions, workflowMessages }: { sessions: ChatSessions; workflowMessages: WorkflowMessages },
  task: Pick<BackgroundTask, 'id' | 'type' | 'status' | 'args' | 'result'>,
): { projectId: string; stageId: string; messageId: string } | undefined {
  const projectId = textOf(task.args.projectId);
  if (task.type !== 'zeravuraru-render' || task.status !== 'completed' || !projectId) return undefined;
  const found = findRenderingReply(sessions.database, projectId, task.id);
  if (!found || found.message.isDamaged) return undefined;
  const { stageId, message } = found;
  const parts = message.parts ?? [];
  const isKnown = ({ type, content }: MessagePart) =>
    type === 'zeravuraru-render-ready' && parseRenderReady(content)?.taskId === task.id;
  if (parts.some(isKnown)) return undefined;

  const notice: ZeravuraruRenderReady = presentFields({
    projectId,
    taskId: task.id,
    outputPath: textOf((task.result as { outputPath?: unknown } | undefined)?.outputPath),
    episodeId: textOf(task.args.episodeId),
  });
  const part = {
    type: 'zeravuraru-render-ready' as const,
    content: JSON.stringify(notice),
    status: 'complete',
  };
  // An agent that is still at work would write its message without the notice.
  if (!workflowMessages.pushTo(message.id, part)) {
    // The reply keeps its time: a revert judges by it what came later.
    sessions.writer.updateMessageParts(message.id, [...parts, part]);
  }
  return { projectId, stageId, messageId: message.id };
}

/** The newest reply, in any chat of the project, whose call of the renderer named the task. */
function findRenderingReply(
  database: Database,
  projectId: string,
  taskId: string,
): { stageId: string; message: ChatMessage } | undefined {
  if (!taskId) return undefined;
  const { rows } = database.execute({
    sql: `${MESSAGE_SELECT}
          WHERE s.project_id = ? AND m.role = 'assistant' AND m.parts_json LIKE ? ESCAPE '\\'
          ORDER BY m.sort_order DESC, m.timestamp DESC`,
    args: [projectId, `%${escapeLike(taskId)}%`],
  });
  for (const row of rows) {
    const message = rowToChatMessage(row);
    const names = ({ type, toolName, content }: MessagePart) =>
      type === 'tool-result' && toolName === RENDER_TOOL && content.includes(taskId);
    if (message.parts?.some(names)) return { stageId: String(row.stage_id), message };
  }
  return undefined;
}
