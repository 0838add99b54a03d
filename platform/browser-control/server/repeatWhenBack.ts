import { LinkLost } from './BrowserLink';

const MOST_BREAKS = 3;

/** Does something in the browser that can be done twice: when the link breaks meanwhile, again as soon as it is back. */
export async function repeatWhenBack<Result>(work: () => Promise<Result>): Promise<Result> {
  for (let breaks = 0; ; breaks++) {
    try {
      return await work();
    } catch (error) {
      if (!(error instanceof LinkLost) || breaks === MOST_BREAKS) throw error;
    }
  }
}
