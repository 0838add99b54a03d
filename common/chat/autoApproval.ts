import { isPlainObject, textOf } from '../json';
import type { AdaptationResume } from '../series/adaptation';
import { BROWSER_CONTROL_SERVER_NAME } from '../settings';
import type { SupervisorSuspendRequest } from './runQuestions';

/** What happens in the user's browser happens in his name: no project approves of that by itself. */
export function concernsUserAlone(toolName: string): boolean {
  return toolName.startsWith(`mcp_${BROWSER_CONTROL_SERVER_NAME}_`);
}

/**
 * What a project that approves by itself answers to a question of its agents. Nothing where the user has to: also where its
 * answer could not be carried out, since it would give the same one again, without end.
 */
export function autoApproveResumeData({
  toolName,
  suspendPayload,
}: Pick<SupervisorSuspendRequest, 'toolName' | 'suspendPayload'>):
  | { confirmed: true; userInput: string }
  | AdaptationResume
  | undefined {
  const { proposalHash, losesWork, error } = isPlainObject(suspendPayload) ? suspendPayload : {};
  // Only the user himself gives up episodes in which something has been made, and he may have asked for it.
  if (error || losesWork) return undefined;
  if (toolName === 'confirm_short_drama_adaptation') {
    return { decision: 'accept_recommended', proposalHash: textOf(proposalHash) ?? '' };
  }
  const userInput =
    toolName === 'confirm_creative_choices' ? '自动批准：全部采用当前推荐方案，继续执行。' : '自动批准';
  return { confirmed: true, userInput };
}
