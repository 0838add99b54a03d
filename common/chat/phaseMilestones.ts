import { isPlainObject, tryParseJson } from '../json';
import { toSubAgentKey } from '../pipeline';
import { getPlanArtifactSpec, PLAN_PRIMITIVES } from '../storyboard';
import type { ChatMessage, MessagePart } from './ChatMessage';

/** One line of progress in an orchestrator reply: what a planning step does or has written. */
export interface PhaseMilestone {
  /** Position of the step in the plan, from 1; 0 for an agent outside it. */
  stepIndex: number;
  agentId: string;
  fileName?: string;
  /** Of a file that a series keeps by episode. */
  episodeId?: string;
  status: 'running' | 'complete' | 'error';
  /** The agent has found nothing to change. */
  isUnchanged?: true;
  byteSize?: number;
  lineCount?: number;
  nodeCount?: number;
  edgeCount?: number;
  errorMessage?: string;
}

/** The end of the plan: from here on media can be made. */
export function isFinishedCanvas({ agentId, status }: PhaseMilestone): boolean {
  return agentId === 'assetGraphBuilder' && status === 'complete';
}

/** Takes an agent's id in any form, as the other builders do. */
export function buildRunningMilestone(agentId: string): PhaseMilestone {
  const key = toSubAgentKey(agentId);
  return {
    stepIndex: (PLAN_PRIMITIVES as readonly string[]).indexOf(key) + 1,
    agentId: key,
    fileName: getPlanArtifactSpec(key)?.fileName,
    status: 'running',
  };
}

export function buildErrorMilestone(agentId: string, errorMessage: string): PhaseMilestone {
  return { ...buildRunningMilestone(agentId), status: 'error', errorMessage };
}

export function buildCompleteMilestone(agentId: string): PhaseMilestone {
  return { ...buildRunningMilestone(agentId), status: 'complete' };
}

/** The milestone of a step whose file holds `content`. */
export function buildFileMilestone(agentId: string, content: string, episodeId?: string): PhaseMilestone {
  const milestone = { ...buildCompleteMilestone(agentId), ...(episodeId && { episodeId }) };
  const byteSize = new TextEncoder().encode(content).length;
  if (milestone.agentId !== 'assetGraphBuilder') {
    return { ...milestone, byteSize, lineCount: content.split('\n').length };
  }
  const { nodes, edges } = JSON.parse(content);
  const count = (list: unknown) => (Array.isArray(list) ? list.length : 0);
  return { ...milestone, byteSize, nodeCount: count(nodes), edgeCount: count(edges) };
}

export function toMilestoneChunk(milestone: PhaseMilestone) {
  return {
    type: 'phase-milestone' as const,
    content: JSON.stringify(milestone),
    stageStatus: milestone.status,
  };
}

export function toMilestonePart(milestone: PhaseMilestone): MessagePart {
  return { type: 'phase-milestone', content: JSON.stringify(milestone), status: milestone.status };
}

/** Nothing for a text that is no milestone. */
export function parsePhaseMilestone(content: string): PhaseMilestone | undefined {
  const value = tryParseJson(content);
  return isMilestone(value) ? value : undefined;
}

function isMilestone(value: unknown): value is PhaseMilestone {
  return isPlainObject(value) && typeof value.stepIndex === 'number' && typeof value.agentId === 'string';
}

/** Equal for two milestone parts that say the same. */
export function milestoneFingerprint(part: MessagePart): string | undefined {
  const milestone = part.type === 'phase-milestone' ? parsePhaseMilestone(part.content) : undefined;
  return milestone && JSON.stringify(milestone);
}

export function collectMilestoneFingerprints(messages: readonly ChatMessage[]): Set<string> {
  const parts = messages.flatMap(({ role, parts = [] }) => (role === 'assistant' ? parts : []));
  return new Set(parts.flatMap((part) => milestoneFingerprint(part) ?? []));
}

/** The parts without the milestones that the messages show already. */
export function dropKnownMilestones(messages: readonly ChatMessage[], parts: MessagePart[]): MessagePart[] {
  const known = collectMilestoneFingerprints(messages);
  return known.size > 0 ? parts.filter((part) => !known.has(milestoneFingerprint(part) ?? '')) : parts;
}

/** Whether a tool call hands work to another agent. */
export function isDelegationToolName(toolName: string): boolean {
  const name = toolName.toLowerCase().replaceAll('-', '_');
  return (
    name.startsWith('agent_') ||
    name.includes('dispatch') ||
    name === 'delegate' ||
    name === 'delegate_to_agent'
  );
}

/** The calls after which no agent began: the orchestrator was told why not, and what to do instead. */
export function findRefusedDelegations(parts: readonly MessagePart[]): Set<string | undefined> {
  const refused = parts.filter(
    ({ type, toolCallId, content }) =>
      type === 'tool-result' && toolCallId && /^{"text":"\[Delegation Rejected\]/.test(content),
  );
  return new Set(refused.map(({ toolCallId }) => toolCallId));
}

/** Whether a part tells of work that was handed to another agent. */
export function showsDelegation({ type, toolName = '' }: MessagePart): boolean {
  if (type === 'phase-milestone') return true;
  return (type === 'tool-call' || type === 'tool-result') && isDelegationToolName(toolName);
}
