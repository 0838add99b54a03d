/** The parts of the window as the eye sees them; the longer ones would hold Tab up on the way to the others. */
const REGIONS = 'header.top-bar, main, aside, section.pipeline-bar, footer.status-bar';
const STOPS =
  'a[href], button, input, select, textarea, summary, [contenteditable="true"], [tabindex="0"]:not([role="separator"])';

/** F6 leads from one part of the window to the next, and with Shift back: each time to where the user was in it. */
export function walkRegions(): void {
  const visited = new WeakMap<Element, HTMLElement>();
  addEventListener('focusin', ({ target }) => {
    const region = (target as HTMLElement).closest(REGIONS);
    if (region) visited.set(region, target as HTMLElement);
  });
  addEventListener('keydown', (event) => {
    const { key, shiftKey, ctrlKey, altKey, metaKey } = event;
    if (key !== 'F6' || ctrlKey || altKey || metaKey || document.querySelector('[role="dialog"]')) return;
    event.preventDefault();
    const regions = [...document.querySelectorAll<HTMLElement>(REGIONS)].filter(
      (region) => !region.closest('[inert]') && region.checkVisibility(),
    );
    const here = regions.findIndex((region) => region.contains(document.activeElement));
    const order = shiftKey ? regions.toReversed() : regions;
    const from = here === -1 ? 0 : (shiftKey ? regions.length - 1 - here : here) + 1;
    for (const region of [...order.slice(from), ...order.slice(0, from)]) {
      const known = visited.get(region);
      const stops = [...(known ? [known] : []), ...region.querySelectorAll<HTMLElement>(STOPS)];
      for (const stop of stops) {
        if (!region.contains(stop) || !stop.checkVisibility()) continue;
        stop.focus();
        if (document.activeElement === stop) return;
      }
    }
  });
}
