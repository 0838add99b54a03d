/**
 * Marks the page while it is used with a pointer: focus rings are for keyboards. The browser draws them too when a
 * menu or dialog that a click has closed gives the focus back.
 */
export function followInputDevice(): void {
  const page = document.documentElement;
  addEventListener('pointerdown', () => page.setAttribute('data-pointer', ''), { capture: true });
  addEventListener('keydown', () => page.removeAttribute('data-pointer'), { capture: true });
}
