/*
 * Binds the IPC channels for workflows to one shared set of runs, which does the work; the
 * handlers mostly pass arguments on and wrap results.
 */
import { IPC_CHANNELS } from '../../../bridge';
import { answer, registerIpcHandler, registerIpcHandlerOfTwo } from '../../requests';
import { readStepOutput, type WorkflowRuns } from './WorkflowRuns';

/** What windows may ask of workflow runs. */
export function registerWorkflowHandlers(runs: WorkflowRuns): void {
  const { workflow, chat } = IPC_CHANNELS;
  registerIpcHandler(workflow.create, (plan) => runs.create(plan));
  registerIpcHandler(
    workflow.startVideoProductionGenerate,
    answer('Failed to start the generation', (place) => runs.startAssetGeneration(place)),
  );
  registerIpcHandler(workflow.getRuns, async (projectId) => ({ runs: await runs.list(projectId) }));
  registerIpcHandlerOfTwo(workflow.getStepOutput, readStepOutput);
  registerIpcHandlerOfTwo(chat.resumeWorkflowStreams, (projectId, sourceStageId) => ({
    success: true as const,
    runs: runs.listStreams(projectId, sourceStageId),
  }));

  // Channel names stand left, methods of the runs right: a call to cancel runs `discard`, while
  // suspend and resume keep their names.
  const commands = { cancel: 'discard', suspend: 'suspend', resume: 'resume' } as const;
  for (const [name, command] of Object.entries(commands)) {
    registerIpcHandler(
      workflow[name as keyof typeof commands],
      answer(`Failed to ${name} the workflow`, async (runId) => {
        // Awaited, so that success is returned only after the command has ended, and a rejection
        // fails the handler instead.
        await runs[command](runId);
        return { success: true };
      }),
    );
  }
}
