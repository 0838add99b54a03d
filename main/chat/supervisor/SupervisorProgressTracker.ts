import { normalizeAgentId } from '../../../common/pipeline';
import type { DelegationProof } from '../../tools';
import type { SupervisorRunStep } from './types';

/** Writes down which agent a run has handed work to, and how that ended. One step is open at a time. */
export class SupervisorProgressTracker {
  /** Known once the run has begun. */
  private runId = 'supervisor-pending';
  private openKey: string | undefined;

  constructor(
    private readonly projectId: string,
    private readonly persist: (step: SupervisorRunStep) => unknown,
  ) {}

  useRunId(runId: string): void {
    this.runId = runId;
  }

  onDelegationStart(agentKey: string): void {
    this.close('completed');
    this.openKey = agentKey;
    this.write(agentKey, 'running');
  }

  /** Ignored for an agent whose step is not the open one. */
  onDelegationComplete(agentKey: string, error?: string, proof?: DelegationProof): void {
    if (this.openKey !== agentKey) return;
    if (error === undefined) this.close('completed', { proof });
    else this.close('error', { error });
  }

  onSupervisorDone(outcome: 'completed' | 'suspended' | 'failed' | 'aborted'): void {
    const error =
      outcome === 'failed' ? 'supervisor ended without completion proof' : 'unresolved_running_step';
    if (outcome === 'aborted') this.close('aborted');
    else this.close('error', { error });
  }

  private close(status: SupervisorRunStep['status'], end: Pick<SupervisorRunStep, 'error' | 'proof'> = {}) {
    const key = this.openKey;
    this.openKey = undefined;
    if (key) this.write(key, status, end);
  }

  private write(
    agentKey: string,
    status: SupervisorRunStep['status'],
    end: Pick<SupervisorRunStep, 'error' | 'proof'> = {},
  ) {
    const { runId, projectId } = this;
    this.persist({ runId, projectId, agentKey, agentId: normalizeAgentId(agentKey), status, ...end });
  }
}
