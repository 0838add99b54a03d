/*
 * Turns two moments of an orchestrator, waiting for the user and the end of a run, into notices
 * for the dispatcher. Both stop early if the project is in sight, and both add the project's name
 * and hand on the targets that already know, which the dispatcher then leaves out.
 */
import type { ChatServices, RunFinishedEvent } from '../../chat';
import { isInSight } from '../../chat';
import { translateMain } from '../../requests';
import { extractConnectorSummary } from '../messageTexts';
import { readProjectName } from '../readProjectName';
import type { ConnectorPushDispatcher } from './ConnectorPushDispatcher';
import type { ConnectorPushTarget } from './pushTargets';

/**
 * These bodies are the fallback: a completed run shows the summary of its reply instead, if there
 * is one.
 */
const ENDINGS: Record<RunFinishedEvent['outcome'], { eventLabel: string; body: string }> = {
  completed: { eventLabel: '编排任务完成', body: '任务已完成' },
  failed: { eventLabel: '编排任务失败', body: '处理失败，请打开项目查看' },
  aborted: { eventLabel: '编排任务已中止', body: '任务已中止' },
};

/** The orchestrator of a project that nobody looks at waits for the user. */
export async function pushAwaitingUser(
  push: ConnectorPushDispatcher,
  projectId: string,
  informed: ConnectorPushTarget[],
): Promise<void> {
  if (isInSight(projectId)) return;
  const projectTopic = await readProjectName(projectId);
  await push.dispatch(
    'approval_gate_pending',
    {
      projectId,
      projectTopic,
      eventLabel: translateMain('notification.orchestratorAwaitingTitle'),
      body: translateMain('notification.orchestratorAwaitingBody', { topic: projectTopic }),
    },
    informed,
  );
}

/** The same when its run has ended. Who asked for it has the reply. */
export async function pushRunFinished(
  push: ConnectorPushDispatcher,
  { sessions }: ChatServices['chat'],
  { projectId, outcome, assistantMessageId }: RunFinishedEvent,
  informed: ConnectorPushTarget[],
): Promise<void> {
  if (isInSight(projectId)) return;
  const { eventLabel, body } = ENDINGS[outcome];
  // A failed or aborted run does not look up its message, so half a reply is not passed off as the
  // result. A completed reply made of nothing but code has an empty summary and also falls back to
  // the fixed body.
  const reply = outcome === 'completed' ? sessions.findMessage(assistantMessageId) : undefined;
  await push.dispatch(
    'orchestrator_run_finished',
    {
      projectId,
      projectTopic: await readProjectName(projectId),
      eventLabel,
      body: (reply && extractConnectorSummary(reply)) || body,
    },
    informed,
  );
}
