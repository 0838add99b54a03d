/** Whether keys without a place of their own belong to an element: a dialog keeps them from the page under it. */
export function isOnTop(element: Element | null): boolean {
  const dialogs = document.querySelectorAll('[role="dialog"]');
  const top = dialogs[dialogs.length - 1];
  return !element?.closest('[inert]') && (!top || top.contains(element));
}
