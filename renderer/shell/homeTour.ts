/** An area of the window that the tour shows while everything else is dimmed. */
interface TourRect {
  top: number;
  left: number;
  width: number;
  height: number;
}

interface HomeTourCard {
  /** Each group of elements is framed as one area. */
  selectorGroups: readonly (readonly string[])[];
  titleKey: string;
  descKey: string;
}

export const HOME_TOUR_CARDS: readonly HomeTourCard[] = [
  {
    selectorGroups: [['.top-bar-left'], ['.top-bar-center']],
    titleKey: 'onboarding.homeTour.card1Title',
    descKey: 'onboarding.homeTour.card1Desc',
  },
  {
    selectorGroups: [['.top-bar-right']],
    titleKey: 'onboarding.homeTour.card2Title',
    descKey: 'onboarding.homeTour.card2Desc',
  },
  {
    selectorGroups: [['.project-list-recent']],
    titleKey: 'onboarding.homeTour.card3Title',
    descKey: 'onboarding.homeTour.card3Desc',
  },
  {
    selectorGroups: [['.canvas-template-market']],
    titleKey: 'onboarding.homeTour.card4Title',
    descKey: 'onboarding.homeTour.card4Desc',
  },
];

/** Room around a shown area, and the radius of its corners. */
export const TOUR_SPOTLIGHT_MARGIN = 10;
export const TOUR_CUTOUT_RADIUS = 10;

/** One area for each group of which an element is on screen. */
export function collectTourRects(selectorGroups: HomeTourCard['selectorGroups']): TourRect[] {
  return selectorGroups.flatMap((selectors) => {
    const boxes = selectors.flatMap(
      (selector) => document.querySelector(selector)?.getBoundingClientRect() ?? [],
    );
    if (boxes.length === 0) return [];
    const top = Math.min(...boxes.map((box) => box.top)) - TOUR_SPOTLIGHT_MARGIN;
    const left = Math.min(...boxes.map((box) => box.left)) - TOUR_SPOTLIGHT_MARGIN;
    const bottom = Math.max(...boxes.map((box) => box.bottom)) + TOUR_SPOTLIGHT_MARGIN;
    const right = Math.max(...boxes.map((box) => box.right)) + TOUR_SPOTLIGHT_MARGIN;
    return [{ top, left, width: right - left, height: bottom - top }];
  });
}
