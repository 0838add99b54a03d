/** Runs in the page: presses the button that bears just this text. Answers whether there is one that can be pressed. */
export function pressButton(text: string): boolean {
  const buttons = document.querySelectorAll<HTMLElement>('button, [role="button"], a');
  const found = Array.from(buttons).filter(
    (button) => button.innerText?.trim() === text && button.getClientRects().length > 0,
  );
  // In a question that the page asks last, the button stands behind all others.
  const button = found.at(-1);
  if (!button || button.matches(':disabled, [disabled], [aria-disabled="true"]')) return false;
  button.click();
  return true;
}
