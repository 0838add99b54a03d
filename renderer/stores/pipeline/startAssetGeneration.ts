import { t } from '../../language';
import { useProjectStore } from '../projects/useProjectStore';
import { usePipelineStore } from './usePipelineStore';
import { useWorkflowRunStore } from './useWorkflowRunStore';

/** Has everything on a project's canvas made, and shows the run. Fails with the reason for the user. */
export async function startAssetGeneration(projectId: string): Promise<void> {
  const answer = await appBridge.workflow.startVideoProductionGenerate({ projectId });
  if (!answer.success) throw new Error(answer.error || t('chat.canvasReady.startFailed'));
  // It runs, whether it can be shown at once or not: the events of its steps bring it later.
  const list = await appBridge.workflow.getRuns(projectId).catch(() => undefined);
  const { activeProject } = useProjectStore.getState();
  if (!list || activeProject?.id !== projectId) return;
  useWorkflowRunStore.getState().setRuns(list.runs);
  const run = list.runs.find(({ id }) => id === answer.runId);
  if (run) usePipelineStore.getState().hydrateWorkflowRun(run, activeProject.pipelineKind);
}
