import { rememberPlace } from '../widgets';

/** Whoever has closed or replaced something may give the focus a place of his own first. */
const SETTLE_MS = 100;

/**
 * Gives the focus back that a button or field loses with its work: the browser takes it from whatever is disabled or
 * gone. Whoever uses the keyboard would begin at the top of the page again, and a screen reader would fall silent.
 */
export function keepFocus(): void {
  let last: HTMLElement | undefined;
  /** By the browser, not by the user. */
  let isTaken = false;
  /** What a click has taken along is not missed at the next key either. */
  let isByKeys = false;
  let goBack = () => {};
  /** The key that ended the one thing must not press the next. */
  let isKeyDown = false;
  let timer: ReturnType<typeof setTimeout>;

  const isGone = () => last !== undefined && (!last.isConnected || last.matches(':disabled'));
  const isLost = () => last !== undefined && isTaken && document.activeElement === document.body;
  const isWanted = () => isLost() && isByKeys && !isKeyDown;
  function settle() {
    clearTimeout(timer);
    if (isWanted()) timer = setTimeout(() => isWanted() && goBack(), SETTLE_MS);
  }

  addEventListener('focusin', ({ target }) => {
    last = target as HTMLElement;
    isTaken = false;
    goBack = rememberPlace(last);
  });
  addEventListener('focusout', ({ target, relatedTarget }) => {
    if (relatedTarget) last = undefined;
    queueMicrotask(() => {
      // What is still there a moment later was left by the user.
      if (last === target && !isGone()) last = undefined;
    });
  });
  const letGo = () => {
    isKeyDown = false;
    settle();
  };
  addEventListener('keydown', () => (isKeyDown = true), true);
  addEventListener('keyup', letGo, true);
  // A key that is let go in another window is never heard of.
  addEventListener('blur', letGo);

  new MutationObserver(() => {
    if (!isTaken && isGone()) {
      isTaken = true;
      isByKeys = !document.documentElement.hasAttribute('data-pointer');
    }
    if (!isLost()) return;
    if (isGone()) settle();
    else last?.focus({ preventScroll: true });
  }).observe(document, { attributeFilter: ['disabled'], childList: true, subtree: true });
}
