import type { ToolApprovalRequest } from '../../../common/chat';
import { isPlainObject, textOf } from '../../../common/json';
import { previewFilmChange } from '../../tools';

/** By which the user judges a call that waits for his word: who makes it, and what becomes of the film. */
export async function describeCall(
  { projectId, episodeId }: { projectId: string; episodeId?: string },
  { toolName, args, askedBy }: { toolName?: unknown; args?: unknown; askedBy?: unknown },
): Promise<Pick<ToolApprovalRequest, 'askedBy' | 'film'>> {
  const film = await previewFilmChange(
    { projectId, episodeId },
    textOf(toolName) ?? '',
    isPlainObject(args) ? args : {},
  );
  return { ...(textOf(askedBy) && { askedBy: textOf(askedBy) }), ...(film && { film }) };
}
