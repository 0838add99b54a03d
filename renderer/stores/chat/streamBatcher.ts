import { endsStream, type StreamChunk } from '../../../common/chat';

export interface StreamBatcher {
  push(chunk: StreamChunk): void;
  /** Hands over at once what has come. */
  flushSync(): void;
  /** Drops it. */
  cancel(): void;
}

/**
 * Gathers what a stream sends between two frames: hundreds of pieces a second cost one change of the page each
 * frame. Pieces of text that follow each other become one. The end of a stream never waits.
 */
export function createStreamBatcher(flush: (chunks: StreamChunk[]) => void): StreamBatcher {
  let chunks: StreamChunk[] = [];
  let frame: number | undefined;

  function stopWaiting() {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = undefined;
  }

  function flushSync() {
    stopWaiting();
    const ready = chunks;
    chunks = [];
    if (ready.length > 0) flush(ready);
  }

  return {
    push(chunk) {
      const last = chunks.at(-1);
      if (chunk.type === 'text' && last?.type === 'text') {
        chunks[chunks.length - 1] = { ...last, content: (last.content ?? '') + (chunk.content ?? '') };
      } else {
        chunks.push(chunk);
      }
      if (endsStream(chunk)) flushSync();
      else frame ??= requestAnimationFrame(flushSync);
    },
    flushSync,
    cancel() {
      stopWaiting();
      chunks = [];
    },
  };
}
