import { groupBy } from '../../lists';
import type { Translate, UiLanguage } from '../../text';
import { quoteNames } from '../../text/quoteNames';
import { followLinks, targetsOf } from '../canvasGraph';
import { isMadeByRun } from '../nodes/kinds';
import type { HeldUp, MediaReading, Medium } from './readMediaState';

/** A medium that the film lacks, and that no run makes. */
export interface LeftMedium {
  id: string;
  name: string;
  why: HeldUp['why'] | 'empty' | 'waits';
  /** In the words of the service. */
  reason?: string;
  /** The names of what nobody makes either. */
  waitsFor?: readonly string[];
}

export interface FilmPress {
  /** What one press of "Start generating" makes. */
  media: readonly Medium[];
  /** What its agent writes along with them. For texts alone nobody begins a run. */
  texts: readonly Medium[];
  left: readonly LeftMedium[];
}

const isToMake = ({ state }: Medium) => state === 'missing' || state === 'outdated';

/**
 * What the press for the film makes, and what it does not: bar, cards, question, run and agent all take it from here. Media
 * that the film doesn't wait for stand only beside others: else their own buttons make them.
 */
export function readFilmPress(reading: MediaReading): FilmPress {
  const open = [...reading.values()].filter(isToMake);
  // Nobody makes these, nor what comes behind them.
  const stuck = open.filter((medium) => medium.heldUp || !isMadeByRun(medium)).map(({ id }) => id);
  const steps = [...reading.values()].flatMap(({ id: target, state, behind }) =>
    state === 'generating' ? [] : behind.map((source) => ({ source, target })),
  );
  const blocked = stuck.length > 0 ? followLinks(stuck, targetsOf(steps)) : new Set<string>();
  const ready = open.filter((medium) => isMadeByRun(medium) && !blocked.has(medium.id));
  const media = ready.some((medium) => medium.isAwaited) ? ready : [];
  const texts = media.length > 0 ? open.filter(({ type, heldUp }) => type === 'aiText' && !heldUp) : [];
  const left = [...reading.values()].flatMap((medium): LeftMedium[] => {
    const { id, name, state, heldUp } = medium;
    const isLeft = state === 'empty' || (isToMake(medium) && blocked.has(id));
    if (!isLeft || !isMadeByRun(medium) || !medium.isAwaited) return [];
    if (state === 'empty') return [{ id, name, why: 'empty' }];
    return [heldUp ? { id, name, ...heldUp } : { id, name, why: 'waits', waitsFor: medium.waitsFor }];
  });
  return { media, texts, left };
}

export interface Words {
  translate: Translate;
  language: UiLanguage;
}

/** Why no press makes a medium, and the way on. */
export function explainLeft(
  { why, reason, waitsFor = [] }: LeftMedium,
  { translate, language }: Words,
): string {
  const names = quoteNames(waitsFor, language);
  return translate(`canvas.left.${why}`, { names, reason: reason ? ` (${reason})` : '' });
}

/** What a film lacks, a line for each reason. `mostNames` is for places without room: more media are only counted. */
export function describeLeft(
  left: readonly LeftMedium[],
  words: Words,
  mostNames = Number.POSITIVE_INFINITY,
): string[] {
  const byReason = groupBy(left, (medium) => explainLeft(medium, words));
  return [...byReason].map(([reason, media]) => {
    const names =
      media.length > mostNames
        ? words.translate('canvas.left.count', { count: media.length })
        : quoteNames(
            media.map(({ name }) => name),
            words.language,
          );
    return words.translate('canvas.left.line', { names, reason });
  });
}
