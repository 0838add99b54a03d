import { join } from 'node:path';
import { isPlainObject, tryParseJson } from '../../../common/json';
import { readTextIfThere, withKeyedLock, writeJsonAtomic } from '../../../platform/files';
import type { VudeziAnswers } from './askModels';
import type { VudeziRunRequest } from './runVudezi';
import { vudeziPersistRoot } from './vudeziRunStore';

type Wish = Pick<VudeziRunRequest, 'videoPath' | 'goals' | 'model'>;

/** To older ones nobody comes back. */
const MOST_KEPT = 10;

/**
 * What the models have answered to runs that came to nothing, or left something out, by what was asked for: the next one
 * goes on from there. The program may end in the middle of a run, and the disk may be full: so it is kept here and there.
 */
export class UnfinishedRuns {
  private readonly answers = new Map<string, VudeziAnswers>();

  async answersTo(ask: Wish): Promise<VudeziAnswers | undefined> {
    const wish = nameOf(ask);
    return this.answers.get(wish) ?? (await withFile((stored) => stored[wish]));
  }

  /** Without answers there is nothing to go on from any more. */
  async keep(ask: Wish, answers: VudeziAnswers | undefined): Promise<void> {
    const wish = nameOf(ask);
    if (answers) this.answers.set(wish, answers);
    else this.answers.delete(wish);
    await withFile(async ({ [wish]: known, ...others }, file) => {
      if (!known && !answers) return;
      const newest = Object.fromEntries(Object.entries(others).slice(1 - MOST_KEPT));
      await writeJsonAtomic(file, answers ? { ...newest, [wish]: answers } : newest);
    }).catch((error) => console.warn('[vudezi] The answers so far are not on the disk:', error));
  }
}

/** Whoever goes on at another gateway, or signed out, has paid for the same. */
function nameOf({ videoPath, goals, model }: Wish): string {
  return JSON.stringify([videoPath, goals, model]);
}

/** One after the other: each answer is a change. */
function withFile<Result>(
  work: (stored: Record<string, VudeziAnswers>, file: string) => Result | Promise<Result>,
): Promise<Result> {
  const file = join(vudeziPersistRoot(), 'unfinished.json');
  return withKeyedLock(file, async () => {
    const stored = tryParseJson((await readTextIfThere(file).catch(() => undefined)) ?? '');
    return work(isPlainObject(stored) ? (stored as Record<string, VudeziAnswers>) : {}, file);
  });
}
