import {
  appendStreamChunk,
  type GatewayTrouble,
  gatewayTroubleAfter,
  type MessagePart,
  type StreamChunk,
} from '../../../common/chat';
import type { ReplyContent } from './types';

const SHORTEST_PAUSE_MS = 400;
/** Saving may take this part of the time: each save writes the whole reply. */
const SHARE_OF_TIME = 1 / 50;

/** The reply of a run while it grows. It is saved as it goes, so that a crash costs the user little of it. */
export class SupervisorReply {
  parts: MessagePart[];
  text: string;
  gatewayTrouble: GatewayTrouble | undefined;
  private timer: NodeJS.Timeout | undefined;
  private isDue = false;
  private isClosed = false;

  constructor(
    private readonly store: (content: ReplyContent) => void,
    begun: ReplyContent = { parts: [], text: '' },
  ) {
    this.parts = begun.parts;
    this.text = begun.text;
  }

  add(chunk: StreamChunk): void {
    if (this.isClosed) return;
    this.parts = appendStreamChunk(this.parts, chunk);
    this.gatewayTrouble = gatewayTroubleAfter(this.gatewayTrouble, chunk);
    if (chunk.type === 'text') this.text += chunk.content ?? '';
  }

  /** At once, or together with others when the last save is not long ago. */
  saveSoon(): void {
    if (this.timer) this.isDue = true;
    else this.save();
  }

  /** A save that fails costs nothing: the next one writes everything again. */
  save(): void {
    if (this.isClosed) return;
    this.stopSaving();
    const begin = performance.now();
    try {
      this.store(this);
    } catch (error) {
      console.error('[supervisor] A reply was not saved on its way:', error);
    }
    const pause = Math.max(SHORTEST_PAUSE_MS, (performance.now() - begin) / SHARE_OF_TIME);
    this.timer = setTimeout(() => {
      this.timer = undefined;
      if (this.isDue) this.save();
    }, pause);
    this.timer.unref();
  }

  /** For the end: what comes late would undo the last save. */
  close(): void {
    this.stopSaving();
    this.isClosed = true;
  }

  private stopSaving(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
    this.isDue = false;
  }
}
