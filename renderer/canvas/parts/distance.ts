import { createContext } from 'react';

// How far away the user stands, in steps: what hangs on it changes at the steps, not with every turn of the wheel.

/** Below it, small things on nodes are hidden. */
const FAR_ZOOM = 0.45;
const FARTHER_ZOOM = 0.3;
/** Above it, a node's usual picture is too small. */
const CLOSE_ZOOM = 0.95;

export type Distance = 'close' | 'near' | 'far' | 'farther';

export function distanceOf(zoom: number): Distance {
  if (zoom < FARTHER_ZOOM) return 'farther';
  if (zoom < FAR_ZOOM) return 'far';
  return zoom > CLOSE_ZOOM ? 'close' : 'near';
}

export const IsClose = createContext(false);
export const IsFar = createContext(false);

const CROWD = 600;
export const CROWD_ZOOM = 0.2;

/** So far away from so many nodes that hundreds are in sight at once: `CrowdNode` draws them. */
export const isCrowdAt = (zoom: number, count: number) => zoom < CROWD_ZOOM && count > CROWD;
export const IsCrowd = createContext(false);
