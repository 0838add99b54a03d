import {
  buildFileMilestone,
  findRefusedDelegations,
  type MessagePart,
  milestoneFingerprint,
  parsePhaseMilestone,
  showsDelegation,
  toMilestonePart,
} from '../../../common/chat';
import { toSubAgentKey } from '../../../common/pipeline';
import { getPlanArtifactSpec, PLAN_PRIMITIVES } from '../../../common/storyboard';
import { isHalfBuilt } from '../../canvas';
import { readPlanArtifact, validatePlanStep } from '../../projects';

interface BackfillOptions {
  /** The fingerprints of what other messages of the chat show: those files are not this reply's doing. */
  readKnown?(): Promise<ReadonlySet<string>> | ReadonlySet<string>;
  /** For who asks for many replies of one project at once. */
  onDisk?(): Promise<MessagePart[]>;
}

/**
 * Completes the lines of progress of a reply by what lies on the disk: a run that was cut off has not told all. Only
 * steps that the reply has begun count, and are open there; what other runs have written is not its doing.
 */
export async function backfillPhaseMilestones(
  projectId: string,
  parts: MessagePart[],
  { readKnown, onDisk = () => readDiskMilestoneParts(projectId) }: BackfillOptions = {},
): Promise<MessagePart[]> {
  const isOpen = findOpenSteps(parts);
  if (!isOpen) return parts;
  const found = (await onDisk()).filter((part) => isOpen(stepOf(part)));
  if (found.length === 0) return parts;
  // What the reply has written before the work that was cut off is no end of that.
  const known = new Set([...((await readKnown?.()) ?? []), ...parts.map(milestoneFingerprint)]);
  return found.filter((part) => !known.has(milestoneFingerprint(part))).reduce(withMilestone, parts);
}

/** Tells the steps that the reply has begun and not ended; nothing when there can be none. */
function findOpenSteps(parts: readonly MessagePart[]): ((step: string | undefined) => boolean) | undefined {
  const begun = new Set<string>();
  const ended = new Set<string>();
  let isAnyBegun = false;
  const refused = findRefusedDelegations(parts);
  for (const part of parts) {
    const { type, content, toolName = '' } = part;
    if (!showsDelegation(part) || refused.has(part.toolCallId)) continue;
    const milestone = type === 'phase-milestone' ? parsePhaseMilestone(content) : undefined;
    if (milestone?.status === 'running') {
      begun.add(milestone.agentId);
      ended.delete(milestone.agentId);
    } else if (milestone) ended.add(milestone.agentId);
    else if (/^agent[-_]/i.test(toolName)) begun.add(toSubAgentKey(toolName.slice('agent-'.length)));
    // Says that work was handed on, but not to whom.
    else if (type !== 'phase-milestone' && !isOtherWorkflow(part)) isAnyBegun = true;
  }
  const isOpen = (step = '') => (isAnyBegun || begun.has(step)) && !ended.has(step);
  return isAnyBegun || [...begun].some(isOpen) ? isOpen : undefined;
}

/** One that writes nothing of the plan, but an article, say. */
function isOtherWorkflow({ toolName = '', content }: MessagePart): boolean {
  return /^dispatch[-_]workflow$/i.test(toolName) && !content.includes('video-production-plan');
}

function stepOf({ type, content }: MessagePart): string | undefined {
  return type === 'phase-milestone' ? parsePhaseMilestone(content)?.agentId : undefined;
}

/** In place of the step's own last line, else after the last one. */
function withMilestone(parts: MessagePart[], milestone: MessagePart): MessagePart[] {
  const own = parts.findLastIndex((part) => stepOf(part) === stepOf(milestone));
  if (own >= 0) return parts.with(own, milestone);
  const last = parts.findLastIndex(({ type }) => type === 'phase-milestone');
  return parts.toSpliced(last < 0 ? parts.length : last + 1, 0, milestone);
}

/**
 * A complete milestone for every planning step that has done its work, in the order of the plan. A
 * series keeps most of them by episode: without one, only those of the whole series count.
 */
export async function readDiskMilestoneParts(projectId: string, episodeId?: string): Promise<MessagePart[]> {
  const found = await Promise.all(
    PLAN_PRIMITIVES.map(async (step) => {
      const { fileName } = getPlanArtifactSpec(step)!;
      const options = { episodeIdHint: episodeId };
      const file = await readPlanArtifact(projectId, fileName, options);
      if (file.content === undefined || (file.episodeId && file.episodeId !== episodeId)) return undefined;
      const { ok } = await validatePlanStep(projectId, step, options);
      if (step === 'assetGraphBuilder' && (await isHalfBuilt(projectId, episodeId))) return undefined;
      return ok ? toMilestonePart(buildFileMilestone(step, file.content, file.episodeId)) : undefined;
    }),
  );
  return found.filter((part) => part !== undefined);
}
