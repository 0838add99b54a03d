import { EDGE_MARKER } from './canvasText';

/** How the graph widget draws a new link; the width, in pixels, in which a pointer meets it. */
export const DEFAULT_EDGE_OPTIONS = {
  type: 'default',
  markerEnd: EDGE_MARKER,
  interactionWidth: 20,
} as const;
