import { getPlanArtifactSpec, type PlanPrimitiveId } from '../../../../common/storyboard';
import { readPlanArtifact } from '../../../projects';
import { listOpenApprovals } from '../openApprovals';
import { askForStageApproval } from './askForStageApproval';
import type { DelegationRun } from './DelegationRun';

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
  const steps = plan.requiredPrimitives;
  for (const earlier of steps.slice(0, steps.indexOf(step))) {
    const fileName = getPlanArtifactSpec(earlier)?.fileName ?? '';
    if (!open.includes(fileName) || !plan.isSettled(earlier)) continue;
    const file = await readPlanArtifact(projectId, fileName, { episodeIdHint: episodeId });
    const answer = await askForStageApproval(run, earlier, file, runId);
    if (answer && answer.outcome !== 'approve') return answer.feedback;
  }
  return undefined;
}
