import type { EventPayload } from '../../../bridge';
import type { AgentCompletion, AgentStatusSnapshot, RunningAgent } from '../../../common/chat';
import type { PlaceFields } from '../../../common/project';

/** How many endings are remembered, and how many of them the windows are shown. */
const LOG_LIMIT = 20;
const SHOWN = 10;

type StatusEvent = EventPayload<'agent:onStatusChange'>;

/**
 * Which agents run at this moment, and which ended lately. A run is known by a key: the run's id for the
 * orchestrator, the stream's id for a chat with one agent. What is said of a run that is not running is ignored.
 */
export class AgentStatusTracker {
  /** In the order of their start. */
  private readonly running = new Map<string, RunningAgent>();
  private readonly completed: AgentCompletion[] = [];
  private readonly listeners = new Set<(event: StatusEvent) => void>();

  startRun(key: string, agentId: string, place?: PlaceFields): void {
    if (this.running.has(key)) return;
    const startedAt = new Date().toISOString();
    this.running.set(key, { ...place, agentId, startedAt });
    this.tell({ ...place, type: 'started', agentId, timestamp: startedAt });
  }

  /** Shows a run under the agent that works for it now. */
  setActiveAgent(key: string, agentId: string): void {
    const run = this.running.get(key);
    if (!run) return;
    const { startedAt, ...place } = run;
    this.running.set(key, { ...run, agentId });
    this.tell({ ...place, type: 'started', agentId, timestamp: new Date().toISOString() });
  }

  /** With `notify: false` the run ends without a word to anybody. */
  completeRun(
    key: string,
    agentId: string,
    message = `${agentId} completed`,
    { notify = true }: { notify?: boolean } = {},
  ): void {
    if (notify) this.end(key, { agentId, status: 'completed', message });
    else this.running.delete(key);
  }

  cancelRun(key: string, agentId: string, message = `${agentId} cancelled`): void {
    this.end(key, { agentId, status: 'cancelled', message });
  }

  failRun(key: string, agentId: string, message: string): void {
    this.end(key, { agentId, status: 'error', message });
  }

  getActiveCount(): number {
    return this.running.size;
  }

  getStatus(): AgentStatusSnapshot {
    return {
      runningCount: this.running.size,
      runningAgents: [...this.running.values()],
      recentCompletions: this.completed.slice(-SHOWN).reverse(),
    };
  }

  /** Answers the way to end it. */
  subscribe(listener: (event: StatusEvent) => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  private end(key: string, ending: Omit<AgentCompletion, 'timestamp'>): void {
    const { projectId, episodeId } = this.running.get(key) ?? {};
    if (!this.running.delete(key)) return;
    const completion = { projectId, episodeId, ...ending, timestamp: new Date().toISOString() };
    this.completed.push(completion);
    if (this.completed.length > LOG_LIMIT) this.completed.shift();
    const { status: type, ...rest } = completion;
    this.tell({ type, ...rest });
  }

  private tell(event: StatusEvent): void {
    for (const listener of [...this.listeners]) {
      try {
        listener(event);
      } catch (error) {
        console.error('[AgentStatusTracker] a listener failed:', error);
      }
    }
  }
}

export const agentStatusTracker = new AgentStatusTracker();
