import type { MessagePart } from '../../../../common/chat';
import { isPlainObject, textOf } from '../../../../common/json';
import { isSubAgentToolName, normalizeAgentId } from '../../../../common/pipeline';
import type { Delegation } from './readMessage';
import { recordOf } from './toolRecords';

/** The agent that works for the orchestrator: named in what it was given or answers, else by the tool. */
export function delegatedAgentId({ call, result, milestones }: Delegation): string {
  const named = agentIn(call) ?? milestones[0]?.agentId ?? (result && agentIn(result));
  const { toolName = '' } = call;
  const tool = toolName.replace(/^agent-/, '');
  const id = named ?? (isSubAgentToolName(toolName) ? tool : tool.replace(/^dispatch_?/, ''));
  return id && normalizeAgentId(id);
}

function agentIn(part: MessagePart): string | undefined {
  const record = recordOf(part);
  return textOf(record.agentId) ?? textOf(firstStep(record).agentId);
}

function firstStep({ steps }: Record<string, unknown>): Record<string, unknown> {
  return Array.isArray(steps) && isPlainObject(steps[0]) ? steps[0] : {};
}

const BRIEF_LENGTH = 160;
/** What only the program and the agents read, where a brief begins with it. */
const MARKS = /^(?:(?:mode|projectId|episodeId)\s*[:：]\s*[\w-]+[\s。.,，;；]*)+/i;

/** What the agent was asked, in one line. */
export function readBrief(call: MessagePart): string {
  const record = recordOf(call);
  const asked = [record.prompt, record.message, firstStep(record).prompt].find(
    (text) => typeof text === 'string',
  );
  const text = (typeof asked === 'string' ? asked : call.content).trim();
  const line = (text.replace(MARKS, '') || text).replace(/\s+/g, ' ');
  if (line === '{}') return '';
  return line.length > BRIEF_LENGTH ? `${line.slice(0, BRIEF_LENGTH)}…` : line;
}
