import { messageOf, Problem } from '../Problem';
import type { Engine } from './Engine';
import { findBrowsers } from './findBrowsers';
import { frameControl } from './frameControl';
import { screenshots } from './screenshots';

/**
 * The quickest way to take pictures that works here: settled by trying, since names and versions tell too little.
 * `ZERAVURARUS_ENGINE=screenshots` passes over frame control, should it draw something wrong.
 */
export async function chooseEngine(scratch: string): Promise<Engine> {
  const browsers = findBrowsers();
  if (browsers.length === 0) {
    throw new Problem('No browser was found: install Chromium, or name one in ZERAVURARUS_BROWSER');
  }
  // Frame control is a matter of the headless program alone, so the others are not asked for it.
  const headless = browsers.filter((program) => /headless/i.test(program));
  const controllable = headless.length > 0 ? headless : browsers.slice(0, 1);
  const avoidsControl = process.env.ZERAVURARUS_ENGINE === 'screenshots';
  const candidates = [
    ...(avoidsControl ? [] : controllable).map((program) => frameControl(program, scratch)),
    ...browsers.map((program) => screenshots(program, scratch)),
  ];
  let reason = '';
  for (const engine of candidates) {
    try {
      await engine.tryOut();
      return engine;
    } catch (error) {
      const message = messageOf(error);
      reason = /No usable sandbox/i.test(message)
        ? 'this system lets it start no sandbox (allow user namespaces or install chromium-sandbox)'
        : message;
    }
  }
  throw new Problem(`No browser could take a picture: ${reason}`);
}
