import type { Viewport } from '@xyflow/react';
import type { Size } from '../../common/canvas';
import type { Box } from './openingViewport';
import { CROWD_ZOOM } from './parts/distance';

/** Where fewer nodes come into sight, the view simply moves. */
const MANY = 300;
/** So many are drawn in one frame, and a few more. */
const AT_ONCE = 120;
/** By how much of the last view the view grows while the next step is looked for. */
const SHARE = 0.02;

/**
 * The views on the way to one in which hundreds of nodes come into sight: drawn all at once, they hold up the page. What
 * is seen grows from step to step around where the user was, or the nearest place to it that stays in sight.
 */
export function stepsTo(to: Viewport, from: Viewport, view: Size, nodes: readonly Box[]): Viewport[] {
  const [goal, start] = [sightOf(to, view), sightOf(from, view)];
  let waiting = nodes.filter((box) => meets(box, goal) && !meets(box, start));
  if (waiting.length < MANY) return [to];

  const x = between(start.x + start.width / 2, goal.x, goal.x + goal.width);
  const y = between(start.y + start.height / 2, goal.y, goal.y + goal.height);
  const steps: Viewport[] = [];
  // What ends as a crowd is drawn as one from the first step: else those nodes would be drawn twice.
  const least = to.zoom < CROWD_ZOOM ? (to.zoom / CROWD_ZOOM) ** 2 : 0;
  for (let share = least + SHARE; share < 1 && waiting.length > AT_ONCE; share += SHARE) {
    const zoom = to.zoom / Math.sqrt(share);
    const next = { x: to.x + x * (to.zoom - zoom), y: to.y + y * (to.zoom - zoom), zoom };
    const sight = sightOf(next, view);
    const left = waiting.filter((box) => !meets(box, sight));
    if (waiting.length - left.length < AT_ONCE) continue;
    steps.push(next);
    waiting = left;
  }
  return [...steps, to];
}

const sightOf = ({ x, y, zoom }: Viewport, { width, height }: Size): Box => ({
  x: -x / zoom,
  y: -y / zoom,
  width: width / zoom,
  height: height / zoom,
});

const meets = (one: Box, other: Box) =>
  one.x < other.x + other.width &&
  other.x < one.x + one.width &&
  one.y < other.y + other.height &&
  other.y < one.y + one.height;

const between = (place: number, least: number, most: number) => Math.min(Math.max(place, least), most);
