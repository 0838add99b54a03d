import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import {
  buildFileMilestone,
  type MessagePart,
  milestoneFingerprint,
  parsePhaseMilestone,
  showsDelegation,
  toMilestonePart,
} from '../../../common/chat';
import { getPlanArtifactSpec, PLAN_PRIMITIVES, type PlanPrimitiveId } from '../../../common/storyboard';
import { getProjectDir, readProjectTypeAndAspectRatio, validatePlanArtifactContent } from '../../projects';

interface BackfillOptions {
  /** Milestones that the session shows already: they are not added again. */
  sessionFingerprints?: ReadonlySet<string>;
  /** For who asks for many replies of one project at once. */
  onDisk?(): Promise<MessagePart[]>;
}

/**
 * Adds the milestones of the plan files on disk that a reply lacks, after its last one. Only a reply that shows
 * delegated work is added to: the files of a plan say nothing about any other.
 */
export async function backfillPhaseMilestones(
  projectId: string,
  parts: MessagePart[],
  { sessionFingerprints = new Set(), onDisk = () => readDiskMilestoneParts(projectId) }: BackfillOptions = {},
): Promise<{ parts: MessagePart[]; backfilled: string[] }> {
  const unchanged = { parts, backfilled: [] };
  if (!parts.some(showsDelegation)) return unchanged;
  const shown = new Set(parts.flatMap((part) => completeStepOf(part) ?? []));
  const found = (await onDisk()).filter((part) => !shown.has(completeStepOf(part)!));
  const added = found.filter((part) => !sessionFingerprints.has(milestoneFingerprint(part)!));
  if (added.length === 0) return unchanged;
  const last = parts.findLastIndex(({ type }) => type === 'phase-milestone');
  const at = last < 0 ? parts.length : last + 1;
  return { parts: parts.toSpliced(at, 0, ...added), backfilled: found.map((part) => completeStepOf(part)!) };
}

/** The planning step that a part shows as done. */
function completeStepOf({ type, content }: MessagePart): string | undefined {
  const milestone = type === 'phase-milestone' ? parsePhaseMilestone(content) : undefined;
  return milestone?.status === 'complete' ? milestone.agentId : undefined;
}

/** A complete milestone for every planning step whose file lies in the project and is good, in the order of the plan. */
export async function readDiskMilestoneParts(projectId: string): Promise<MessagePart[]> {
  const facts = await readProjectTypeAndAspectRatio(projectId);
  const found = await Promise.all(PLAN_PRIMITIVES.map((step) => readMilestone(projectId, step, facts)));
  return found.filter((part) => part !== undefined);
}

async function readMilestone(
  projectId: string,
  step: PlanPrimitiveId,
  facts: Awaited<ReturnType<typeof readProjectTypeAndAspectRatio>>,
): Promise<MessagePart | undefined> {
  const content = await readFile(
    join(getProjectDir(projectId), getPlanArtifactSpec(step)!.fileName),
    'utf8',
  ).catch(() => undefined);
  if (content === undefined || !validatePlanArtifactContent(step, content, facts).ok) return undefined;
  return toMilestonePart(buildFileMilestone(step, content));
}
