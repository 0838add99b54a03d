import { formatSuspendPayloadText, type PendingGate, toolTitle } from '../../../common/chat';
import { findStageByStageId } from '../../../common/pipeline';
import { cutText } from '../../../common/text';
import { translateMain } from '../../requests';

const LONGEST_QUESTION = 200;

/** What the user is asked, in a few words: who hears his answer later must know to what. */
export function questionOf(gate: PendingGate): string {
  return cutText(say(gate), LONGEST_QUESTION);
}

function say({ kind, payload }: PendingGate): string {
  if (kind === 'supervisor_suspend') return formatSuspendPayloadText(payload.suspendPayload);
  if (kind === 'tool') {
    const toolName = toolTitle(payload.toolName, translateMain);
    return translateMain('chat.interactionGate.toolSummary', { toolName });
  }
  const { stageId, fileName } = payload;
  const labelKey = findStageByStageId(stageId)?.labelKey;
  const stage = labelKey ? translateMain(labelKey) : stageId;
  return translateMain('chat.interactionGate.stageSummary', { stage, fileName });
}

/** The same for a question at the end of a reply; nothing where it asks none. */
export function questionIn(reply = ''): string | undefined {
  // A picture letter is never cut in half.
  const end = reply.slice(-LONGEST_QUESTION).replace(/^[\uDC00-\uDFFF]/, '');
  return /[?？]/.test(end) ? end : undefined;
}
