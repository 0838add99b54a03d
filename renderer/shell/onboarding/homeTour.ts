import { hasHostedService } from '../../hasHostedService';

/** An area of the window that the tour shows while everything else is dimmed. */
export interface TourSpot {
  top: number;
  left: number;
  width: number;
  height: number;
}

interface HomeTourCard {
  /** Each group of elements is framed as one area. */
  targetGroups: readonly (readonly string[])[];
  titleKey: string;
  descKey: string;
}

export const HOME_TOUR_CARDS: readonly HomeTourCard[] = [
  {
    targetGroups: [['.top-bar-left'], ['.top-bar-center']],
    titleKey: 'onboarding.homeTour.card1Title',
    descKey: 'onboarding.homeTour.card1Desc',
  },
  {
    targetGroups: [['.top-bar-right']],
    titleKey: 'onboarding.homeTour.card2Title',
    descKey: 'onboarding.homeTour.card2Desc',
  },
  {
    targetGroups: [['.project-list-recent']],
    titleKey: 'onboarding.homeTour.card3Title',
    descKey: 'onboarding.homeTour.card3Desc',
  },
  ...(hasHostedService()
    ? [
        {
          targetGroups: [['.canvas-template-market']],
          titleKey: 'onboarding.homeTour.card4Title',
          descKey: 'onboarding.homeTour.card4Desc',
        },
      ]
    : []),
];

/** Room around what a spot shows. */
const SPOT_MARGIN = 10;
/** Between a spot and the panel that explains it, and between the panel and the edges of the window. */
const PANEL_GAP = 12;
const WINDOW_GAP = 16;

/** One area around all elements of a group that are on the page. */
export function measureTourTarget(selectors: readonly string[]): TourSpot | undefined {
  const boxes = selectors.flatMap(
    (selector) => document.querySelector(selector)?.getBoundingClientRect() ?? [],
  );
  if (boxes.length === 0) return undefined;
  const top = Math.min(...boxes.map((box) => box.top)) - SPOT_MARGIN;
  const left = Math.min(...boxes.map((box) => box.left)) - SPOT_MARGIN;
  const bottom = Math.max(...boxes.map((box) => box.bottom)) + SPOT_MARGIN;
  const right = Math.max(...boxes.map((box) => box.right)) + SPOT_MARGIN;
  return { top, left, width: right - left, height: bottom - top };
}

/** Under the widest spot; over it where there is no room below; in the middle while nothing is lit. */
export function placeTourPanel(
  spots: readonly TourSpot[],
  panel: { width: number; height: number },
  view: { width: number; height: number },
): { left: number; top: number } {
  const spot = spots.toSorted((a, b) => b.width - a.width)[0];
  let left = (view.width - panel.width) / 2;
  let top = (view.height - panel.height) / 2;
  if (spot) {
    left = spot.left + (spot.width - panel.width) / 2;
    top = spot.top + spot.height + PANEL_GAP;
    const above = spot.top - panel.height - PANEL_GAP;
    if (top + panel.height > view.height - WINDOW_GAP && above >= WINDOW_GAP) top = above;
  }
  const inside = (at: number, room: number) => Math.max(WINDOW_GAP, Math.min(at, room - WINDOW_GAP));
  return { left: inside(left, view.width - panel.width), top: inside(top, view.height - panel.height) };
}
