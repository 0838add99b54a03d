/** Whether a composition is still the page that every project begins with: nobody has cut anything yet. */
export function isUntouchedComposition(page: string): boolean {
  return page.includes('Default composition is ready');
}
