import {
  type GrowingReply,
  growReply,
  type MessagePart,
  mapAgentStreamEvent,
  type StreamChunk,
} from '../../common/chat';
import { textOf } from '../../common/json';
import type { StreamEvent } from '../../platform/agents';
import { PersistScheduler } from './history/PersistScheduler';

interface Followers {
  /** Hears of each chunk by which the reply grows. */
  tell(chunk: StreamChunk): void;
  /** Saves the reply as it is on its way, so that a crash costs the user little of it. */
  store?(reply: LiveReply): void;
}

/** A reply while an agent writes it: the one way from the events of an agent's stream to what a chat shows and keeps. */
export class LiveReply {
  /** What the model has thought aloud. */
  reasoning = '';
  /** Stands before the agent's next words. Where none come, the reply stays empty. */
  preface = '';
  private message: GrowingReply;
  /** Where the thoughts of the model's newest step begin. */
  private stepStart = 0;
  /** The model speaks anew; its words are no part of the sentence before. */
  private isNewStep = false;
  private isClosed = false;
  private readonly saving: PersistScheduler;

  constructor(
    private readonly followers: Followers,
    begun: { parts: MessagePart[]; text: string } = { parts: [], text: '' },
  ) {
    this.message = { content: begun.text, parts: begun.parts };
    this.saving = new PersistScheduler(() => {
      if (!this.isClosed) followers.store?.(this);
    });
  }

  get text(): string {
    return this.message.content;
  }

  get parts(): MessagePart[] {
    return this.message.parts ?? [];
  }

  get gatewayTrouble(): GrowingReply['gatewayTrouble'] {
    return this.message.gatewayTrouble;
  }

  /** Takes an event of the agent's stream. Questions and ends are for whoever reads the stream. */
  hear(event: StreamEvent): void {
    this.think(event);
    const chunk = mapAgentStreamEvent(event);
    if (!chunk || chunk.type === 'error') return;
    if (chunk.type === 'stream-notice') {
      this.add(chunk);
      return;
    }
    // An agent that was sent back to go on begins right after its own last word.
    const isContinued = this.isNewStep && chunk.type === 'text' && this.parts.at(-1)?.type === 'text';
    this.isNewStep = false;
    const before = (isContinued ? '\n\n' : '') + this.takePreface(chunk);
    this.add(before ? { ...chunk, content: before + chunk.content } : chunk);
  }

  private takePreface({ type, content }: StreamChunk): string {
    if (type !== 'text' || !content?.trim()) return '';
    const { preface } = this;
    this.preface = '';
    return preface;
  }

  /** What does not come from the agent's stream: milestones, the user's answers. */
  add(chunk: StreamChunk): void {
    if (this.isClosed) return;
    this.message = growReply(this.message, chunk);
    if (this.followers.store && chunk.type !== 'stream-notice') {
      if (chunk.type === 'text') this.saving.schedule('');
      else this.saving.soon('');
    }
    this.followers.tell(chunk);
  }

  /** At once. A save that fails costs nothing: the next one writes everything again. */
  async save(): Promise<void> {
    await this.saving
      .flush('')
      .catch((error) => console.error('[chat] A reply was not saved on its way:', error));
  }

  /** For the end: what comes late would undo the last save. */
  close(): void {
    this.saving.dispose('');
    this.isClosed = true;
  }

  private think({ type, payload }: StreamEvent): void {
    if (type === 'reasoning-delta') this.reasoning += textOf(payload.text) ?? '';
    if (type === 'step-start') {
      this.stepStart = this.reasoning.length;
      this.isNewStep = true;
    }
    // The step begins anew after a wait, and thinks it all again.
    if (type === 'gateway-wait') this.reasoning = this.reasoning.slice(0, this.stepStart);
  }
}
