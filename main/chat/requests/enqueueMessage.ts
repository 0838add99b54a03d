import { withKeyedLock } from '../../../platform/files';
import type {
  OrchestratorRunRequest,
  ProjectOrchestratorRunService,
} from '../runs/ProjectOrchestratorRunService';
import { readProjectFacts } from './readProjectFacts';

/**
 * Hands a message to the orchestrator, with all that it must know of the project. Messages are queued in the order in
 * which they were sent, however long the files take. Throws when the project is gone, or does not take the message now.
 */
export function enqueueMessage(
  runs: Pick<ProjectOrchestratorRunService, 'enqueue' | 'recall'>,
  message: OrchestratorRunRequest,
): Promise<{ queued: boolean }> {
  return withKeyedLock(`enqueue:${message.projectId}`, async () => {
    const meant = { ...message, ...runs.recall(message) };
    return runs.enqueue({ ...meant, ...(await readProjectFacts(meant)) });
  });
}
