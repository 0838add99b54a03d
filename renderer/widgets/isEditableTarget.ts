/** Whether somebody is typing there, so that letters, Delete and undo belong to the text. */
export function isEditableTarget(target: EventTarget | null): boolean {
  return (
    target instanceof Element &&
    (target.matches('input, textarea, select') ||
      (target as HTMLElement).isContentEditable ||
      target.closest('[contenteditable="true"]') !== null)
  );
}
