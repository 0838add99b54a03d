import { presentFields } from '../json';
import type { MessagePart } from './ChatMessage';
import { parseRenderReady } from './notices';
import { parsePhaseMilestone } from './phaseMilestones';
import { type StreamChunk, toUiStreamChunk } from './StreamChunk';

/**
 * The parts with one more. A newer version of a part takes the place of the older one, and a result completes its
 * call. The given list stays as it is.
 */
export function mergeMessagePart(parts: readonly MessagePart[], part: MessagePart): MessagePart[] {
  switch (part.type) {
    case 'tool-call':
    case 'user-decision':
      return overwrite(parts, part);
    case 'tool-result':
      return completeCall(overwrite(parts, part), part.toolCallId);
    case 'phase-milestone':
      return endMilestone(parts, part);
    case 'zeravuraru-render-ready':
      return replace(parts, part, (content) => parseRenderReady(content)?.taskId);
    default:
      return [...parts, part];
  }
}

/** The parts of a reply after one more chunk of its stream: a piece of text continues the text before it. */
export function appendStreamChunk(parts: readonly MessagePart[], chunk: StreamChunk): MessagePart[] {
  if (chunk.type === 'text') {
    if (!chunk.content) return [...parts];
    const last = parts.at(-1);
    if (last?.type === 'text') {
      return [...parts.slice(0, -1), { ...last, content: last.content + chunk.content }];
    }
  }
  const part = toUiStreamChunk(chunk);
  return part ? mergeMessagePart(parts, part) : [...parts];
}

/** Field by field: what the newer version does not say stays. */
function overwrite(parts: readonly MessagePart[], part: MessagePart): MessagePart[] {
  const at = part.toolCallId?.trim()
    ? parts.findIndex(({ type, toolCallId }) => type === part.type && toolCallId === part.toolCallId)
    : -1;
  return at < 0 ? [...parts, part] : parts.with(at, { ...parts[at], ...presentFields(part) });
}

function completeCall(parts: MessagePart[], toolCallId: string | undefined): MessagePart[] {
  if (!toolCallId?.trim()) return parts;
  const at = parts.findIndex((part) => part.type === 'tool-call' && part.toolCallId === toolCallId);
  return at < 0 ? parts : parts.with(at, { ...(parts[at] as MessagePart), status: 'complete' });
}

/** Takes the place of the agent's line that is still open. Each piece of work has a line, with an end of its own. */
function endMilestone(parts: readonly MessagePart[], part: MessagePart): MessagePart[] {
  const agentId = parsePhaseMilestone(part.content)?.agentId;
  const at = parts.findLastIndex(
    ({ type, content }) => type === part.type && parsePhaseMilestone(content)?.agentId === agentId,
  );
  const isOpen = at >= 0 && parsePhaseMilestone(parts[at]!.content)?.status === 'running';
  return isOpen ? parts.with(at, part) : [...parts, part];
}

function replace(
  parts: readonly MessagePart[],
  part: MessagePart,
  subjectOf: (content: string) => string | undefined,
): MessagePart[] {
  const subject = subjectOf(part.content);
  const at = subject
    ? parts.findIndex(({ type, content }) => type === part.type && subjectOf(content) === subject)
    : -1;
  return at < 0 ? [...parts, part] : parts.with(at, part);
}
