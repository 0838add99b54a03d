import type { Source } from './findSources';
import { isHeard, mixSound, type Voice } from './mixSound';
import type { RenderPlan } from './RenderPlan';

/** How loud each of the film's media is at each frame, by its number. */
type Volumes = Record<string, number[]>;

/**
 * Mixes the film's sound into `target` and answers it; undefined for a silent film.
 * @param askVolumes asks the page, whose scripts may fade sounds; left out when they do not
 */
export async function makeSound(
  sources: Source[],
  plan: RenderPlan,
  target: string,
  askVolumes?: () => Promise<Volumes>,
): Promise<string | undefined> {
  const start = plan.timeOf(0);
  const duration = plan.timeOf(plan.frames) - start;
  const heard = sources.filter(
    ({ media, facts }) => facts.audio && isHeard(media, start, duration, askVolumes !== undefined),
  );
  if (heard.length === 0) return undefined;
  const volumes = await askVolumes?.();
  const voices = heard.map((source) => voiceOf(source, volumes?.[sources.indexOf(source)]));
  await mixSound(voices, start, duration, target);
  return target;
}

function voiceOf(source: Source, levels: number[] = []): Voice {
  const { media } = source;
  const [volume = media.volume] = levels;
  const isLevel = levels.every((level) => level === volume);
  return isLevel ? { ...source, media: { ...media, volume } } : { ...source, levels };
}
