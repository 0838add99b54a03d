import { type Place, placeFields } from '../../../common/project';
import { t } from '../../language';
import { saveOpenCanvas } from '../canvas/saveOpenCanvas';
import { isOnScreen } from '../projects/place';
import { useProjectStore } from '../projects/useProjectStore';
import { usePipelineStore } from './usePipelineStore';
import { useWorkflowRunStore } from './useWorkflowRunStore';

/** Has everything on a canvas made, and shows the run. Fails with the reason for the user. */
export async function startAssetGeneration(place: Place): Promise<void> {
  await saveOpenCanvas();
  const answer = await appBridge.workflow.startVideoProductionGenerate(placeFields(place));
  if (!answer.success) throw new Error(answer.error || t('chat.canvasReady.startFailed'));
  await showRun(place.projectId, answer.runId);
}

/** Lets a run go on that was stopped, or that the program's end has cut off. Fails with the reason for the user. */
export async function resumeAssetGeneration(projectId: string, runId: string): Promise<void> {
  await saveOpenCanvas();
  const answer = await appBridge.workflow.resume(runId);
  if (!answer.success) throw new Error(answer.error || t('chat.canvasReady.startFailed'));
  await showRun(projectId, runId);
}

async function showRun(projectId: string, runId: string | undefined): Promise<void> {
  // It runs, whether it can be shown at once or not: the events of its steps bring it later.
  const list = await appBridge.workflow.getRuns(projectId).catch(() => undefined);
  const { activeProject } = useProjectStore.getState();
  if (!list || activeProject?.id !== projectId) return;
  useWorkflowRunStore.getState().setRuns(list.runs);
  const run = list.runs.find(({ id }) => id === runId);
  if (run && isOnScreen(run.plan))
    usePipelineStore.getState().hydrateWorkflowRun(run, activeProject.pipelineKind);
}
