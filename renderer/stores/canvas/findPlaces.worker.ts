/*
 * Answers a layout question in its own thread, with one message holding the placed nodes.
 */
import { applyCanvasLayout } from '../../../common/canvas/layout';
import type { LayoutQuestion } from './findPlaces';

addEventListener('message', ({ data: { layout, nodes, edges } }: MessageEvent<LayoutQuestion>) =>
  postMessage(applyCanvasLayout(layout, nodes, edges)),
);
