import { normalizeAgentId } from '../../../common/pipeline';
import type { PlaceFields } from '../../../common/project';
import type { StreamEvent } from '../../../platform/agents';
import type { SupervisorChat } from './types';

interface Mirror {
  streamId: string;
  stageId: string;
}

/**
 * Shows each delegated agent at work in the chat of its own stage, and keeps what it says until the delegation ends.
 * A delegation is known by the tool call that made it.
 */
export class DelegationStreamBridge {
  private readonly mirrors = new Map<string, Mirror>();

  constructor(
    private readonly place: PlaceFields,
    private readonly messages: SupervisorChat['workflowMessages'],
    /** The stage that shows an agent's work. */
    private readonly stageOf: (agentKey: string) => string,
  ) {}

  /** A stage shows one delegation at a time: a newer one takes over. */
  open({ agentKey, toolCallId, runId }: { agentKey: string; toolCallId: string; runId: string }): void {
    const stageId = this.stageOf(agentKey);
    for (const [id, mirror] of this.mirrors) {
      if (mirror.stageId !== stageId) continue;
      this.messages.cancel(mirror.streamId);
      this.mirrors.delete(id);
    }
    const agentId = normalizeAgentId(agentKey);
    const { projectId, episodeId } = this.place;
    const { streamId } = this.messages.create(projectId, stageId, runId, agentId, agentId, episodeId);
    this.mirrors.set(toolCallId, { streamId, stageId });
  }

  /** Takes an event of the delegated agent. */
  push(toolCallId: string, event: StreamEvent): void {
    const mirror = this.mirrors.get(toolCallId);
    if (mirror) this.messages.hear(mirror.streamId, event);
  }

  /** What the agent has said so far. */
  textOf(toolCallId: string): string {
    const mirror = this.mirrors.get(toolCallId);
    return mirror ? this.messages.textOf(mirror.streamId) : '';
  }

  /** The agent has had its last word; again for the same call does nothing. Never rejects. */
  async close(toolCallId: string, error?: string, isInterrupted?: boolean): Promise<void> {
    const mirror = this.mirrors.get(toolCallId);
    this.mirrors.delete(toolCallId);
    if (!mirror) return;
    await this.messages
      .complete(mirror.streamId, error, isInterrupted)
      .catch((failure) => console.error('[supervisor:delegate:close-bridge]', failure));
  }
}
