import { readNumber } from '../composition/times';

const started = new WeakSet<HTMLMediaElement>();

/** Gives media the volume that the page writes down for them, once: from then on its scripts may move it. */
export function startVolumes(): void {
  for (const element of document.querySelectorAll<HTMLMediaElement>('video, audio')) {
    if (started.has(element)) continue;
    started.add(element);
    element.volume = Math.min(1, Math.max(0, readNumber(element.getAttribute('data-volume')) ?? 1));
  }
}

/** Adds the present volumes to the lists of the film's media. */
export function noteVolumes(lists: Record<string, number[]>): void {
  for (const element of document.querySelectorAll<HTMLMediaElement>('[data-film-media]')) {
    const media = element.getAttribute('data-film-media') ?? '';
    lists[media] ??= [];
    lists[media].push(element.volume);
  }
}
