import type { ProjectStoreFacts } from './projectStoreFacts';

/** What a folded side panel leaves of itself. */
export const RAIL_WIDTH = 44;
/** A page between the panels that is narrower is of no use. */
const LEAST_PAGE = 400;

type PanelFacts = Pick<
  ProjectStoreFacts,
  'sidebarCollapsed' | 'leftSidebarWidth' | 'rightPanelVisible' | 'rightPanelWidth' | 'foldedPanels'
>;

/**
 * Folds the side panels for which a window of this width has no room beside the page, and opens them again once it has.
 * One that the user opens meanwhile stays open, over the page.
 */
export function fitPanels<Facts extends PanelFacts>(facts: Facts, windowWidth: number): Facts {
  const { leftSidebarWidth, rightPanelWidth, foldedPanels } = facts;
  const room = windowWidth - LEAST_PAGE;
  const left = placePanel(
    { isOpen: !facts.sidebarCollapsed, wasOpen: foldedPanels.sidebar },
    leftSidebarWidth + RAIL_WIDTH <= room,
  );
  const taken = left.isOpen && left.wasOpen === undefined ? leftSidebarWidth : RAIL_WIDTH;
  const right = placePanel(
    { isOpen: facts.rightPanelVisible, wasOpen: foldedPanels.rightPanel },
    taken + rightPanelWidth <= room,
  );
  const isSame =
    left.isOpen === !facts.sidebarCollapsed &&
    left.wasOpen === foldedPanels.sidebar &&
    right.isOpen === facts.rightPanelVisible &&
    right.wasOpen === foldedPanels.rightPanel;
  if (isSame) return facts;
  return {
    ...facts,
    sidebarCollapsed: !left.isOpen,
    rightPanelVisible: right.isOpen,
    foldedPanels: { sidebar: left.wasOpen, rightPanel: right.wasOpen },
  };
}

interface Panel {
  isOpen: boolean;
  /** Before it had to fold; nothing while there is room for it. */
  wasOpen?: boolean;
}

function placePanel({ isOpen, wasOpen }: Panel, hasRoom: boolean): Panel {
  if (hasRoom) return { isOpen: isOpen || wasOpen === true };
  return wasOpen === undefined ? { isOpen: false, wasOpen: isOpen } : { isOpen, wasOpen };
}

/** What the user has chosen for windows that are wide enough. */
export function chosenPanels({ sidebarCollapsed, rightPanelVisible, foldedPanels }: PanelFacts) {
  const { sidebar = !sidebarCollapsed, rightPanel = rightPanelVisible } = foldedPanels;
  return { sidebarCollapsed: !sidebar, rightPanelVisible: rightPanel };
}
