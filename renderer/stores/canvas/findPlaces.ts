import type { Canvas } from '../../../common/canvas';
import type { CanvasLayout, PlacedNode } from '../../../common/canvas/layout';

export interface LayoutQuestion extends Canvas {
  layout: CanvasLayout;
}

/** Where a layout puts the nodes. For thousands that takes seconds: another thread thinks about it, and the window goes on. */
export function findPlaces(question: LayoutQuestion): Promise<PlacedNode[]> {
  const worker = new Worker(new URL('./findPlaces.worker.ts', import.meta.url), { type: 'module' });
  return new Promise<PlacedNode[]>((resolve, reject) => {
    worker.onmessage = ({ data }) => resolve(data);
    worker.onerror = ({ message }) => reject(new Error(message));
    worker.postMessage(question);
  }).finally(() => worker.terminate());
}
