/*
 * Keeps one row for a run and agent key in `supervisor_run_steps`, however often the step is
 * reported. `writeStep` turns a report into a row with `toRow`, lets `mergeStep` weigh it against
 * the stored one, and writes the outcome; the transaction around it keeps the reading and the
 * writing together. Proof settles conflicts: a completion without it counts for less than a
 * recorded failure or a proven completion.
 */
import { presentFields } from '../../../common/json';
import { PLAN_PRIMITIVES } from '../../../common/storyboard';
import type { Database } from '../../../platform/database';
import type { DelegationProof } from '../../tools';
import type { SupervisorRunStep } from '../supervisor/types';

interface StepRow {
  status: string;
  completed_at: string | null;
  error: string | null;
  proof_json: string | null;
}

const ENDED = ['completed', 'error', 'aborted'];

/**
 * Records what a delegated step has come to. What is proven or failed is not overwritten by a mere "completed". The run
 * goes on when the record cannot be written.
 */
export function persistSupervisorStep(database: Database, step: SupervisorRunStep): void {
  try {
    database.transaction(() => writeStep(database, step));
  } catch (error) {
    console.warn('[supervisor:persist:step] failed:', error);
  }
}

/** For a run that was given up while it waited in storage: nothing of it is at work any more. */
export function abortSupervisorSteps(database: Database, runId: string): void {
  // Steps of the run that have already ended keep their status and time.
  database.execute({
    sql: `UPDATE supervisor_run_steps SET status = 'aborted', completed_at = ? WHERE run_id = ? AND status = 'running'`,
    args: [databaseTime(), runId],
  });
}

function writeStep(database: Database, step: SupervisorRunStep): void {
  const { runId, agentKey } = step;
  // The agent key, not `agentId`, marks the step: a second delegation under the same key in this
  // run updates the same row.
  const id = `${runId}:${agentKey}`;
  const old = database.execute<StepRow>({
    sql: 'SELECT status, completed_at, error, proof_json FROM supervisor_run_steps WHERE id = ?',
    args: [id],
  }).rows[0];
  const next = old ? mergeStep(old, toRow(step)) : toRow(step);
  // The insert only names the step; the update below fills in its state, for new and old rows
  // alike.
  if (!old) {
    database.execute({
      sql: 'INSERT INTO supervisor_run_steps (id, run_id, project_id, agent_id) VALUES (?, ?, ?, ?)',
      args: [id, runId, step.projectId, step.agentId],
    });
  }
  database.execute({
    sql: 'UPDATE supervisor_run_steps SET status = ?, completed_at = ?, error = ?, proof_json = ? WHERE id = ?',
    args: [next.status, next.completed_at, next.error, next.proof_json, id],
  });
}

function toRow({ status, error, proof, agentKey }: SupervisorRunStep): StepRow {
  const row = {
    status,
    completed_at: ENDED.includes(status) ? databaseTime() : null,
    error: error ?? null,
    proof_json: proof ? JSON.stringify(summarizeProof(proof)) : null,
  };
  // A plan step has to show its file: `completed` without proof is stored as `error`, though with
  // the time at which it ended.
  const needsProof = (PLAN_PRIMITIVES as readonly string[]).includes(agentKey);
  return needsProof && status === 'completed' && !proof
    ? { ...row, status: 'error', error: 'completed_without_proof' }
    : row;
}

function mergeStep(old: StepRow, next: StepRow): StepRow {
  // A new try does not inherit the time, error or proof of the last one.
  if (next.status === 'running') return next;
  const isBare = next.status === 'completed' && !next.proof_json;
  if (isBare && ['error', 'aborted'].includes(old.status)) return old;
  if (isBare && old.status === 'completed' && old.proof_json) return { ...old, error: next.error };
  // A failure reported after a proven completion changes the status but keeps the old proof; a
  // completion with proof clears the error.
  return {
    ...next,
    completed_at: next.completed_at ?? old.completed_at,
    error: next.status === 'completed' && next.proof_json ? null : next.error,
    proof_json: next.proof_json ?? old.proof_json,
  };
}

/** As the database itself writes its times. */
function databaseTime(): string {
  // The first 19 characters of the ISO text end at the seconds, so milliseconds and `Z` are
  // dropped; the time is still UTC.
  return new Date().toISOString().slice(0, 19).replace('T', ' ');
}

function summarizeProof(proof: DelegationProof): object {
  const artifact = 'artifact' in proof ? proof.artifact : undefined;
  const [file] = proof.paths ?? [];
  return presentFields({
    path: artifact?.relativePath ?? file?.absolutePath,
    hash: file?.sha256,
    runId: artifact?.runId,
    toolCallId: artifact?.toolCallId,
    validatorId: artifact?.validatorId,
    kind: proof.kind,
    operation: proof.operation,
  });
}
