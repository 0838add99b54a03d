/**
 * Gives a button or field the focus back when its work is done: the browser takes it from whatever is disabled, and
 * whoever uses the keyboard would begin at the top of the page again.
 */
export function keepFocus(): void {
  let last: HTMLElement | undefined;
  addEventListener('focusin', ({ target }) => {
    last = target as HTMLElement;
  });
  addEventListener('focusout', ({ target }) => {
    // Else the user has left it.
    if (!(target as HTMLElement).matches(':disabled')) last = undefined;
  });
  new MutationObserver(() => {
    if (last?.isConnected && !last.matches(':disabled') && document.activeElement === document.body) {
      last.focus({ preventScroll: true });
    }
  }).observe(document, { attributeFilter: ['disabled'], subtree: true });
}
