import type { KeyframeThumbnail, SceneSegment } from '../../../common/analysis';

export type Thumbnail = Pick<KeyframeThumbnail, 'time'> & { thumbnailUrl: string };

/** A scene with what the user has chosen of it. */
export interface Scene extends SceneSegment {
  /** When its keyframe is shown, in seconds of the film. */
  frame: number;
  isChosen: boolean;
  thumbnails: readonly Thumbnail[];
}

/** The shortest piece that a split may leave on either side. */
const MIN_SPLIT_PART_SEC = 0.3;
/** Times that are added up miss their tenths by a little. */
const ROUNDING_SEC = 1e-6;

const isLong = (seconds: number, least: number) => seconds >= least - ROUNDING_SEC;

export function isSplittable({ start, end }: SceneSegment): boolean {
  return isLong(end - start, 2 * MIN_SPLIT_PART_SEC);
}

/** Two scenes in place of one, cut at its keyframe; nothing when one of them would be too short. */
export function splitSceneSegment(scenes: readonly Scene[], index: number): Scene[] | undefined {
  const scene = scenes[index];
  if (!scene) return undefined;
  const { start, frame, end, thumbnails } = scene;
  if (![frame - start, end - frame].every((length) => isLong(length, MIN_SPLIT_PART_SEC))) return undefined;
  const part = (from: number, to: number, isIn: (time: number) => boolean): Scene => {
    const middle = from + (to - from) / 2;
    return {
      start: from,
      end: to,
      recommendFrame: middle,
      frame: middle,
      isChosen: true,
      thumbnails: thumbnails.filter(({ time }) => isIn(time)),
    };
  };
  const halves = [part(start, frame, (time) => time < frame), part(frame, end, (time) => time >= frame)];
  return [...scenes.slice(0, index), ...halves, ...scenes.slice(index + 1)];
}

/** The thumbnail that is nearest to the keyframe; of two, the earlier one. */
export function pictureOf({ thumbnails, frame }: Scene): Thumbnail | undefined {
  const distance = ({ time }: Thumbnail) => Math.abs(time - frame);
  return thumbnails.reduce<Thumbnail | undefined>(
    (nearest, other) => (nearest && distance(nearest) <= distance(other) ? nearest : other),
    undefined,
  );
}

/** "1:02.0" */
export function formatSceneTime(seconds: number): string {
  const tenths = Math.round(seconds * 10);
  return `${Math.floor(tenths / 600)}:${((tenths % 600) / 10).toFixed(1).padStart(4, '0')}`;
}
