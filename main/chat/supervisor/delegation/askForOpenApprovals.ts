import { getPlanArtifactSpec, PLAN_PRIMITIVES, type PlanPrimitiveId } from '../../../../common/storyboard';
import { readPlanArtifact } from '../../../projects';
import { listOpenApprovals } from '../openApprovals';
import { askForStageApproval } from './askForStageApproval';
import { type DelegationRun, isInChain } from './DelegationRun';

/**
 * Before a later step begins: asks anew about the earlier files that wait for a word of the user. Answers why the step may
 * not begin, when he does not approve.
 */
export async function askForOpenApprovals(
  run: DelegationRun,
  step: PlanPrimitiveId,
  runId: string,
): Promise<string | undefined> {
  const { projectId, episodeId, plan } = run;
  const open = await listOpenApprovals(projectId, episodeId);
  // All of them: the research of a series is no step of its episodes.
  for (const earlier of PLAN_PRIMITIVES.slice(0, PLAN_PRIMITIVES.indexOf(step))) {
    const fileName = getPlanArtifactSpec(earlier)?.fileName ?? '';
    if (!open.includes(fileName) || (isInChain(run, earlier) && !plan.isSettled(earlier))) continue;
    const file = await readPlanArtifact(projectId, fileName, { episodeIdHint: episodeId });
    const answer = await askForStageApproval(run, earlier, file, runId);
    if (answer && answer.outcome !== 'approve') return answer.feedback;
  }
  return undefined;
}
