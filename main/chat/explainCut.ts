import type { StreamEvent } from '../../platform/agents';
import { translateMain } from '../requests';

/** Why an agent's answer in a chat is not whole although its stream came to an end; nothing when it is. */
export function explainCut({ type, payload }: StreamEvent): string | undefined {
  switch (type === 'finish' && payload.finishReason) {
    case 'length':
      return translateMain('chatRuns.replyCut');
    case 'content-filter':
      return translateMain('chatRuns.replyFiltered');
    // The last allowed step still called tools.
    case 'tool-calls':
      return translateMain('chatRuns.stepLimit');
    default:
      return undefined;
  }
}

/** The same for a text that is written in one go: nobody can ask for its rest. */
export function explainCutText(event: StreamEvent): string | undefined {
  const cut = explainCut(event);
  if (!cut || event.payload.finishReason === 'content-filter') return cut;
  return translateMain('chatRuns.textNotFinished');
}
