/*
 * Brings stored data of unknown shape into a timeline that fits the schema, losing as little as
 * possible. Data that already fits, with distinct ids, is returned untouched; otherwise the
 * settings are repaired field by field and each track segment by segment. One set of taken ids
 * runs through all three tracks, and the order in which they are repaired decides who keeps a
 * disputed id.
 */
import type { z } from 'zod';
import { freeId } from '../../canvas/nodes/data';
import { fieldsThatFit, isPlainObject, ownValue } from '../../json';
import {
  audioSegmentSchema,
  type DirectorMainSegment,
  defaultDirectorTimeline,
  type LtxDirectorTimeline,
  ltxDirectorTimelineSchema,
  mainSegmentSchemas,
  motionSegmentSchema,
} from './timeline';

type Fields = Record<string, unknown>;

/**
 * A stored timeline in which each field can be relied on. What cannot be read takes its default, alone; segments
 * without an id of their own get one, the same at each reading. A sound timeline is answered as it is.
 */
export function repairDirectorTimeline(stored: unknown): LtxDirectorTimeline {
  const isSound = ltxDirectorTimelineSchema.safeParse(stored).success;
  if (isSound && idsDiffer(stored as LtxDirectorTimeline)) return stored as LtxDirectorTimeline;

  // The tracks are taken out of the shape so that one bad segment does not cost its whole track.
  const { segments, audioSegments, motionSegments, ...scalars } = ltxDirectorTimelineSchema.shape;
  const timeline = isPlainObject(stored) ? stored : {};
  const taken = new Set<string>();
  // The tracks must come last: to the reduced shape they are unnamed keys, so repairFields passes
  // them on unrepaired.
  return {
    ...defaultDirectorTimeline(),
    ...repairFields(scalars, timeline, {}),
    segments: repairTrack(timeline.segments, taken, repairMainSegment),
    audioSegments: repairTrack(timeline.audioSegments, taken, (segment, place) =>
      repairSegment(audioSegmentSchema, segment, { type: 'audio', ...place, trimStart: 0, assetUrl: '' }),
    ),
    motionSegments: repairTrack(timeline.motionSegments, taken, (segment, place) =>
      repairSegment(motionSegmentSchema, segment, { type: 'motion_video', ...place, trimStart: 0 }),
    ),
  };
}

interface Place {
  id: string;
  start: number;
  length: number;
}

/** Where a segment goes that does not say it: behind the one before it, for a second of a new film. */
function repairTrack<Segment extends Place>(
  stored: unknown,
  taken: Set<string>,
  repair: (segment: Fields, place: Place) => Segment,
): Segment[] {
  let end = 0;
  const list = Array.isArray(stored) ? stored.filter(isPlainObject) : [];
  return list.map((segment, index) => {
    // After a segment from 10 with length 30, one without a readable start is put at 40.
    const repaired = repair(segment, { id: `seg_${index}`, start: end, length: 24 });
    end = repaired.start + repaired.length;
    const id = freeId(repaired.id || 'seg', taken);
    taken.add(id);
    return id === repaired.id ? repaired : { ...repaired, id };
  });
}

function repairMainSegment(segment: Fields, place: Place): DirectorMainSegment {
  // Films have an assetUrl too, so the field that only they have is asked for first.
  const looksLike = 'videoDurationFrames' in segment ? 'video' : 'assetUrl' in segment ? 'image' : 'text';
  const stored = ownValue(mainSegmentSchemas, String(segment.type)) ? segment.type : looksLike;
  const type = stored as DirectorMainSegment['type'];
  return repairSegment(mainSegmentSchemas[type] as typeof mainSegmentSchemas.video, segment, {
    type,
    ...place,
    prompt: '',
  }) as DirectorMainSegment;
}

function repairSegment<Shape extends z.ZodRawShape>(
  schema: z.ZodObject<Shape, z.core.$loose>,
  segment: Fields,
  defaults: Fields,
) {
  const repaired = schema.safeParse(segment).success
    ? segment
    : repairFields(schema.shape, segment, defaults);
  return repaired as z.infer<typeof schema>;
}

function repairFields(shape: z.ZodRawShape, stored: Fields, defaults: Fields): Fields {
  const unnamed = Object.entries(stored).filter(([name]) => !Object.hasOwn(shape, name));
  // Later entries win: unnamed keys are kept, defaults fill in, and readable stored values
  // override them. An unreadable field without a default is dropped.
  return { ...Object.fromEntries(unnamed), ...defaults, ...fieldsThatFit(shape, stored) };
}

/**
 * The schema accepts any string as an id, so empty and repeated ones are looked for here, across
 * all tracks together.
 */
function idsDiffer({ segments, audioSegments, motionSegments }: LtxDirectorTimeline): boolean {
  const ids = [...segments, ...audioSegments, ...motionSegments].map(({ id }) => id);
  return !ids.includes('') && new Set(ids).size === ids.length;
}
