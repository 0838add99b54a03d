// The docks in which a node is made stand below the canvas. In pixels.

export const AI_MUSIC_DOCK_HEIGHT = 196;
/** While a draft is being written or read, or an error is shown. */
export const AI_MUSIC_DOCK_EXPANDED_HEIGHT = 320;

export const QUORVEL_DOCK_DEFAULT_HEIGHT = 440;
export const QUORVEL_DOCK_MIN_HEIGHT = 260;

/** The studio's dock leaves a quarter of the window to the canvas. */
export function clampQuorvelDockHeight(height: number, viewportHeight: number): number {
  const highest = Math.max(QUORVEL_DOCK_MIN_HEIGHT, Math.floor(viewportHeight * 0.75));
  return Math.min(highest, Math.max(QUORVEL_DOCK_MIN_HEIGHT, Math.round(height)));
}
