/** Runs in the page: a press as a mouse makes it, since many menus open before the button is up. Answers what it says. */
export function clickElement(selector: string): string {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no element "${selector}" on this page.`);
  element.scrollIntoView({ block: 'center', behavior: 'instant' });
  const { left, top, width, height } = element.getBoundingClientRect();
  const [clientX, clientY] = [left + width / 2, top + height / 2];
  const place = { bubbles: true, cancelable: true, composed: true, view: window, clientX, clientY };
  element.dispatchEvent(new PointerEvent('pointerdown', { ...place, isPrimary: true, pointerType: 'mouse' }));
  element.dispatchEvent(new MouseEvent('mousedown', place));
  element.focus({ preventScroll: true });
  element.dispatchEvent(new PointerEvent('pointerup', { ...place, isPrimary: true, pointerType: 'mouse' }));
  element.dispatchEvent(new MouseEvent('mouseup', place));
  const name = element.innerText || element.ariaLabel || element.localName;
  element.click();
  return name.trim().slice(0, 80);
}
