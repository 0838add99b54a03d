import type { ToolApprovalRequest } from '../../../common/chat';
import { isPlainObject, textOf } from '../../../common/json';
import { previewFilmChange } from '../../tools';
import { buildApprovalArgsPreview } from './toolArgsPreview';

/**
 * By which the user judges a call that waits for his word: who makes it, which others his word decides, too, and what
 * becomes of the film.
 */
export async function describeCall(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  payload: Record<string, unknown>,
): Promise<Pick<ToolApprovalRequest, 'askedBy' | 'others' | 'film'>> {
  const askedBy = textOf(payload.askedBy);
  const others = (Array.isArray(payload.others) ? payload.others : []).map(readCall);
  const film = await previewFilmChange({ projectId, episodeId }, readCall(payload), ...others);
  const told = others.map(({ toolName, args }) => ({
    toolName,
    args: buildApprovalArgsPreview(toolName, JSON.stringify(args)),
  }));
  return { ...(askedBy && { askedBy }), ...(told.length > 0 && { others: told }), ...(film && { film }) };
}

function readCall({ toolName, args }: Record<string, unknown>) {
  return { toolName: textOf(toolName) ?? '', args: isPlainObject(args) ? args : {} };
}
