const STOPS = 'a[href], button, input, select, textarea, summary, [contenteditable="true"], [tabindex]';

/**
 * Keeps in mind where an element stands, for the focus to come back there: to the element itself, or, when it is gone or
 * disabled by then, to what has taken its place or stands next to it.
 */
export function rememberPlace(element: HTMLElement | null): () => void {
  const steps: { parent: HTMLElement; position: number }[] = [];
  for (let child = element; child?.parentElement; child = child.parentElement) {
    const parent = child.parentElement;
    if (parent === document.body) break;
    steps.push({ parent, position: [...parent.children].indexOf(child) });
  }
  return () => {
    if (element && canTakeFocus(element)) return element.focus();
    // Whoever points is sent nowhere: his next key would press what he has not chosen.
    const isPointing = document.documentElement.hasAttribute('data-pointer');
    if (!isPointing) findNeighbour(steps)?.focus({ preventScroll: true });
  };
}

function findNeighbour(steps: readonly { parent: HTMLElement; position: number }[]): HTMLElement | undefined {
  for (const { parent, position } of steps) {
    if (!parent.isConnected) continue;
    const stops = [...parent.querySelectorAll<HTMLElement>(STOPS)].filter(
      (stop) => stop.tabIndex >= 0 && canTakeFocus(stop),
    );
    const place = parent.children[position];
    const next = stops.find(
      (stop) =>
        place?.contains(stop) ||
        (place?.compareDocumentPosition(stop) ?? 0) & Node.DOCUMENT_POSITION_FOLLOWING,
    );
    const found = next ?? stops.at(-1);
    if (found) return found;
  }
  return undefined;
}

function canTakeFocus(element: HTMLElement): boolean {
  return (
    element.isConnected &&
    !element.matches(':disabled') &&
    !element.closest('[inert]') &&
    element.checkVisibility({ visibilityProperty: true })
  );
}
