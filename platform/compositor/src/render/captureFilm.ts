import type { FramePage } from '../engine/Engine';
import { failWith, messageOf, Problem } from '../Problem';
import { FilmStrip } from './FilmStrip';
import type { FrameRange, RenderPlan } from './RenderPlan';

export type Picture = Uint8Array | 'unchanged';

/** Fails with a problem of the page: a browser may break while it starts, and is replaced once. */
export function openForFilm(openPage: () => Promise<FramePage>): Promise<FramePage> {
  const again = (error: unknown): Promise<FramePage> =>
    error instanceof Problem ? Promise.reject(error) : openPage();
  return openPage().catch(again).catch(failWith('The page cannot be filmed'));
}

/** Films with several browsers side by side; the pictures come in film order. */
export async function* captureFilm(
  plan: RenderPlan,
  openPage: () => Promise<FramePage>,
): AsyncGenerator<Picture> {
  const strip = new FilmStrip<Picture>(plan.reach);
  const ranges = plan.ranges.values();
  const pages = new Set<FramePage>();

  const open = async (): Promise<FramePage> => {
    const page = await openForFilm(openPage);
    pages.add(page);
    return page;
  };
  const work = async (): Promise<void> => {
    let page = await open();
    for (const range of ranges) {
      await strip.roomFor(range.first);
      const rest = await capture(page, range, plan, strip);
      if (!rest) continue;
      // A browser may crash or hang once; the range goes on in a new one where it stopped.
      await page.close().catch(() => {});
      page = await open();
      const again = await capture(page, rest.range, plan, strip);
      if (again) {
        const time = plan.timeOf(again.range.first).toFixed(2);
        throw new Problem(`The page gives no picture at ${time} s: ${messageOf(again.error)}`);
      }
    }
  };
  const workers = Promise.all(Array.from({ length: plan.processes }, work));
  workers.catch((error) => strip.fail(error));
  try {
    for (let frame = 0; frame < plan.frames; frame++) yield await strip.take();
  } finally {
    strip.fail(new Error('stopped'));
    await Promise.all([...pages].map((page) => page.close()));
    await workers.catch(() => {});
  }
}

/** Films one range; answers what is left of it after a failure. */
async function capture(
  page: FramePage,
  range: FrameRange,
  plan: RenderPlan,
  strip: FilmStrip<Picture>,
): Promise<{ range: FrameRange; error: unknown } | undefined> {
  const end = range.first + range.count;
  for (let frame = range.first; frame < end; frame++) {
    try {
      strip.put(frame, await page.frame(plan.timeOf(frame), frame === range.first));
    } catch (error) {
      return { range: { first: frame, count: end - frame }, error };
    }
  }
  return undefined;
}
