import { translateMain } from '../../requests';
import type { PlanArtifactVerdict } from './planChecks';

/** For the user, who has pressed a button: the feedback of a verdict is for agents. Says what he can do. */
export function tellPlanFault({ reason }: Extract<PlanArtifactVerdict, { ok: false }>, file: string): string {
  const isCanvas = file.endsWith('canvas.json');
  return translateMain(`chatRuns.planFault.${isCanvas ? reason : 'text'}`, { file });
}
