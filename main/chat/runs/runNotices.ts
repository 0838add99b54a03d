import { readProjectById } from '../../projects';
import { getSettings } from '../../settings';
import { showProjectNotification } from '../../shell';
import { isInSight } from './foregroundProject';
import type { RunFinishedEvent } from './ProjectOrchestratorRunService';

const ENDINGS = {
  completed: 'notification.orchestratorCompleted',
  failed: 'notification.orchestratorFailed',
  aborted: 'notification.orchestratorAborted',
};

/** The project waits for an answer, and the user looks at something else. */
export function notifyOrchestratorAwaitingUser(projectId: string): Promise<void> {
  return notify(projectId, 'notification.orchestratorAwaiting');
}

/** Also for the end of a workflow: to the user both are work that he has given away. */
export function notifyOrchestratorRunFinished({
  projectId,
  outcome,
}: Pick<RunFinishedEvent, 'projectId' | 'outcome'>): Promise<void> {
  return notify(projectId, ENDINGS[outcome]);
}

/** Never rejects. */
async function notify(projectId: string, key: string): Promise<void> {
  if (isInSight(projectId)) return;
  try {
    if (!(await getSettings()).notifications?.enabled) return;
    const topic = (await readProjectById(projectId))?.topic || projectId;
    await showProjectNotification(projectId, topic, `${key}Title`, `${key}Body`);
  } catch (error) {
    console.error('[chat] A notice was not shown:', error);
  }
}
