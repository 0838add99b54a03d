/*
 * Rebuilds milestones from the plan files that lie in a project's folder. The project's type and
 * aspect ratio are read once and handed to the checks of all steps, which run side by side. A step
 * whose file is unreadable or fails its check yields undefined and is filtered out at the end.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { buildFileMilestone, type PhaseMilestone } from '../../../common/chat';
import { getPlanArtifactSpec, PLAN_PRIMITIVES, type PlanPrimitiveId } from '../../../common/storyboard';
import { getProjectDir, readProjectTypeAndAspectRatio, validatePlanArtifactContent } from '../../projects';

/** A complete milestone for every planning step whose file lies in the project and is good, in the order of the plan. */
export async function readDiskMilestones(projectId: string): Promise<PhaseMilestone[]> {
  const facts = await readProjectTypeAndAspectRatio(projectId);
  // Promise.all keeps the order of PLAN_PRIMITIVES, whichever file is read first.
  const found = await Promise.all(PLAN_PRIMITIVES.map((step) => readMilestone(projectId, step, facts)));
  return found.filter((milestone) => milestone !== undefined);
}

async function readMilestone(
  projectId: string,
  step: PlanPrimitiveId,
  facts: Awaited<ReturnType<typeof readProjectTypeAndAspectRatio>>,
): Promise<PhaseMilestone | undefined> {
  // A failed read counts as no file, so one step cannot reject the whole Promise.all.
  const content = await readFile(
    join(getProjectDir(projectId), getPlanArtifactSpec(step)!.fileName),
    'utf8',
  ).catch(() => undefined);
  if (content === undefined || !validatePlanArtifactContent(step, content, facts).ok) return undefined;
  return buildFileMilestone(step, content);
}
