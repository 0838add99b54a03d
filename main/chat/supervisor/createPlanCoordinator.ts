import { isSeriesPlanProject, PLAN_PRIMITIVES, type PlanPrimitiveId } from '../../../common/storyboard';
import { readProjectById, validatePlanStep } from '../../projects';
import { PlanCoordinator } from './PlanCoordinator';

/** The plan of one run, begun where the files on disk stand: what is good up to the first gap counts as done. */
export async function createPlanCoordinator({
  projectId,
  planExecutionId,
  episodeId,
}: {
  projectId: string;
  planExecutionId: string;
  episodeId?: string;
}): Promise<PlanCoordinator> {
  const requiredPrimitives = getRequiredPlanPrimitives(isSeriesPlanProject(await readProjectById(projectId)));
  const baseline: PlanPrimitiveId[] = [];
  for (const primitive of requiredPrimitives) {
    const verdict = await validatePlanStep(projectId, primitive, { episodeIdHint: episodeId });
    if (!verdict.ok) break;
    baseline.push(primitive);
  }
  return new PlanCoordinator({ projectId, planExecutionId, requiredPrimitives, baseline });
}

/** The research of a series is done once for all its episodes, outside their chain. */
export function getRequiredPlanPrimitives(isSeries: boolean): readonly PlanPrimitiveId[] {
  return isSeries ? PLAN_PRIMITIVES.filter((primitive) => primitive !== 'researcher') : PLAN_PRIMITIVES;
}
