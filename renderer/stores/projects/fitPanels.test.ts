/*
 * Checks how side panels fold and return as a window narrows and widens, passing the facts from
 * one fitPanels call into the next because foldedPanels carries the earlier choice.
 */
import { expect, test } from 'vitest';
import { chosenPanels, fitPanels } from './fitPanels';

const chosen = {
  sidebarCollapsed: false,
  leftSidebarWidth: 240,
  rightPanelVisible: true,
  rightPanelWidth: 360,
  foldedPanels: {},
};
const openOf = ({ sidebarCollapsed, rightPanelVisible }: typeof chosen) => [
  !sidebarCollapsed,
  rightPanelVisible,
];

test('panels fold as the window becomes narrow, and are back as they were when it is wide again', () => {
  // At 900 the page leaves 500: the sidebar fits with 240 + 44, the right panel does not with 240
  // + 360. At 640 only 240 is left, so both fold.
  const widths = [1280, 900, 640];
  const steps = widths.map((width) => fitPanels(chosen, width));
  expect(steps.map(openOf)).toEqual([
    [true, true],
    [true, false],
    [false, false],
  ]);
  const narrow = steps[2]!;
  expect(chosenPanels(narrow)).toEqual({ sidebarCollapsed: false, rightPanelVisible: true });
  expect(openOf(fitPanels(narrow, 1280))).toEqual([true, true]);
});

test('a panel that is opened in a narrow window stays open over the page', () => {
  const opened = { ...fitPanels(chosen, 640), rightPanelVisible: true };
  expect(fitPanels(opened, 600)).toBe(opened);
});

test('a closed panel stays closed', () => {
  const closed = { ...chosen, rightPanelVisible: false };
  expect(openOf(fitPanels(fitPanels(closed, 640), 1280))).toEqual([true, false]);
});
