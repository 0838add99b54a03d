import type { Piece } from './splitLines';

export interface SplitOrder {
  picture: Blob;
  pieces: Piece[];
}

export type SplitAnswer = { done: number } | { archive: Blob } | { error: string };

/** Cuts a picture into PNG files, in one archive. Another thread does it: a large picture takes many seconds. */
export function splitPicture(
  order: SplitOrder,
  { onProgress, signal }: { onProgress: (done: number) => void; signal: AbortSignal },
): Promise<Blob> {
  const worker = new Worker(new URL('./splitPicture.worker.ts', import.meta.url), { type: 'module' });
  return new Promise<Blob>((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason));
    worker.onmessage = ({ data }: MessageEvent<SplitAnswer>) => {
      if ('done' in data) onProgress(data.done);
      else if ('archive' in data) resolve(data.archive);
      else reject(new Error(data.error));
    };
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage(order);
  }).finally(() => worker.terminate());
}
