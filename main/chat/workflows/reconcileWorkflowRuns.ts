import { statSync } from 'node:fs';
import { relative } from 'node:path';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { toSlashes } from '../../../common/paths';
import { stageDocumentFileName } from '../../../common/pipeline';
import type { WorkflowPlan, WorkflowRunStatus, WorkflowRunSummary } from '../../../common/workflow';
import type { SnapshotStore } from '../../../platform/agents';
import { fileOf, findPlace, getProjectDir } from '../../projects';
import type { WorkflowIndex, WorkflowRunIndexEntry } from './WorkflowIndex';

const SNAPSHOT_STATUS = new Map<string, WorkflowRunStatus>([
  ['success', 'completed'],
  ['suspended', 'suspended'],
  ['paused', 'suspended'],
  ['failed', 'failed'],
  ['tripwire', 'failed'],
  ['bailed', 'failed'],
  ['canceled', 'canceled'],
]);

/** A status that is not known counts as work. */
export function mapWorkflowSnapshotStatus(status: string): WorkflowRunStatus {
  return SNAPSHOT_STATUS.get(status) ?? 'running';
}

/** The runs of a project, the last changed first, as the index and the stored state of each tell together. */
export async function reconcileWorkflowRuns(
  { index, snapshots }: { index: Pick<WorkflowIndex, 'listByProject'>; snapshots: SnapshotStore },
  projectId: string,
): Promise<WorkflowRunSummary[]> {
  const rows = await index.listByProject(projectId);
  return Promise.all(rows.map((row) => summarize(row, snapshots)));
}

async function summarize(row: WorkflowRunIndexEntry, snapshots: SnapshotStore): Promise<WorkflowRunSummary> {
  const { id, workflowId, projectId, createdAt, updatedAt } = row;
  const plan = readPlan(row);
  const stepIds = plan.steps.map(({ stepId }) => stepId);
  const key = { workflowName: workflowId, runId: id };
  const snapshot = await snapshots.loadWorkflowSnapshot(key).catch(() => null);
  return {
    id,
    workflowId,
    projectId,
    status: statusOf(row, snapshot?.status),
    stepCount: stepIds.length,
    completedSteps: countDone(stepIds, snapshot?.context) || (await countFiles(plan, createdAt)),
    ...readOutcome(projectId, snapshot?.context),
    plan,
    createdAt,
    updatedAt,
  };
}

function statusOf({ status }: WorkflowRunIndexEntry, stored?: string): WorkflowRunStatus {
  // The user's word holds, also for a run that could not be reached.
  if (stored === undefined || status === 'canceled') return status;
  const told = mapWorkflowSnapshotStatus(stored);
  // On a full disk the end of a run may find room here, and not in its own, larger state.
  const hasEnded = status === 'failed' || status === 'completed';
  return told === 'running' && hasEnded ? status : told;
}

/** What the run itself remembers of its files and failures. */
function readOutcome(
  projectId: string,
  { stepOutputPaths, failure, failedNodes, withoutPictures }: Record<string, unknown> = {},
): Pick<WorkflowRunSummary, 'files' | 'errors'> {
  const paths = isPlainObject(stepOutputPaths) ? Object.values(stepOutputPaths) : [];
  const files = paths.flatMap((path) =>
    typeof path === 'string' ? toSlashes(relative(getProjectDir(projectId), path)) : [],
  );
  const nodes = [failedNodes, withoutPictures].flat().filter(isPlainObject);
  const errors = [textOf(failure), ...nodes.map(({ name, reason }) => `${name}: ${reason}`)].flatMap(
    (error) => error || [],
  );
  return { ...(files.length > 0 && { files }), ...(errors.length > 0 && { errors }) };
}

/** A damaged plan must not hide the project's other runs. */
function readPlan({ plan, workflowId, projectId }: WorkflowRunIndexEntry): WorkflowPlan {
  const stored = tryParseJson(plan);
  const known = isPlainObject(stored) ? (stored as unknown as WorkflowPlan) : { workflowId, projectId };
  return { ...known, steps: 'steps' in known && Array.isArray(known.steps) ? known.steps : [] };
}

/** Finished steps leave their output in the run's state, at the top or within the step that holds them. */
function countDone(stepIds: string[], context: Record<string, unknown> = {}): number {
  const countIn = (record: object) => stepIds.filter((id) => Object.hasOwn(record, id)).length;
  const inner = Object.values(context).filter(isPlainObject);
  return countIn(context) || inner.reduce((sum, record) => sum + countIn(record), 0);
}

/** What an earlier run has left says nothing about this one. */
async function countFiles({ projectId, episodeId, steps }: WorkflowPlan, since: number): Promise<number> {
  const place = await findPlace(projectId, episodeId).catch(() => undefined);
  return steps.filter(({ stepId }) => {
    try {
      const file = place && fileOf(place, stageDocumentFileName(stepId)).absolutePath;
      return file !== undefined && statSync(file).mtimeMs >= since;
    } catch {
      return false;
    }
  }).length;
}
