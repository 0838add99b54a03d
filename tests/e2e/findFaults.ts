import axe from 'axe-core';
import type { TestWindow } from '../../platform/desktop/testing';

/** What the accessibility checker has to say of a window as it stands, in both themes. */
export async function findFaults({ page }: TestWindow): Promise<string[]> {
  if (await page.evaluate('typeof axe === "undefined"')) await page.evaluate(axe.source);
  const found: string[] = [];
  // The theme that shows comes first: to change it takes longer than to look.
  const themes = ['light', 'dark'];
  if ((await page.evaluate('document.documentElement.dataset.theme')) === 'dark') themes.reverse();
  for (const value of themes) {
    // Colours that are still on their way to others count as they are.
    await page.emulateMediaFeatures([
      { name: 'prefers-color-scheme', value },
      { name: 'prefers-reduced-motion', value: 'reduce' },
    ]);
    await page.waitForFunction((theme) => document.documentElement.dataset.theme === theme, {}, value);
    await page.waitForFunction(() =>
      document
        .getAnimations()
        .every(
          ({ playState, effect }) => playState !== 'running' || effect?.getTiming().iterations === Infinity,
        ),
    );
    // The other theme has nothing but other colours.
    const rules = value === themes[0] ? '{}' : "{ runOnly: ['color-contrast'] }";
    // What lies under a page over the frame cannot be reached.
    const run = `axe.run({ exclude: [['[inert]']] }, ${rules}).then(({ violations }) => violations)`;
    const violations = (await page.evaluate(run)) as axe.Result[];
    for (const { id, nodes } of violations) {
      found.push(...nodes.map(({ html, target }) => `${value}: ${id}: ${target} ${html}`));
    }
  }
  return found;
}
