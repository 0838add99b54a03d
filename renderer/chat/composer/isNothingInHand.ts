/** Whether the user neither works with another part of the page nor has marked something there: the focus is free. */
export function isNothingInHand(): boolean {
  return document.activeElement === document.body && getSelection()?.isCollapsed !== false;
}
