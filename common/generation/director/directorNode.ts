/*
 * Creates the data of a director node, restores it from storage and tells whether it can be sent
 * off. The scalars lie flat on the node and the tracks in timelineData, and each of the two has
 * its own defaults and its own repair. On reading, settings that stand beside the timeline are
 * moved into it, so that the rest of the program finds them in one place.
 */
import type { LtxDirectorNodeData } from '../../canvas/nodes/data';
import { CANVAS_NODE_STATUSES } from '../../canvas/nodes/kinds';
import { isPlainObject, textOf } from '../../json';
import { LTX_DIRECTOR_MODEL_ID } from '../../settings/models';
import { type AspectRatio, resolveVideoSize } from '../../visualSpec';
import { repairDirectorTimeline } from './repairDirectorTimeline';
import { defaultDirectorScalars, normalizeDirectorScalars } from './scalars';
import { defaultDirectorTimeline, type LtxDirectorTimeline } from './timeline';
import { validateLtxDirectorRequest } from './validateLtxDirectorRequest';

/** The data of a new director node; a scene it hangs under gives its text as the prompt of the whole film. */
export function createDirectorNodeData(options: {
  label: string;
  aspectRatio: AspectRatio;
  /**
   * A blank prompt counts as none; any other is kept with its outer spaces.
   */
  prompt?: string;
}): LtxDirectorNodeData {
  // The size has to be written after the default scalars are spread, or they would replace it.
  const { width, height } = resolveVideoSize('720p', options.aspectRatio);
  return {
    ...defaultDirectorScalars(),
    custom_width: width,
    custom_height: height,
    label: options.label,
    model: LTX_DIRECTOR_MODEL_ID,
    status: 'idle',
    resultVideoUrl: '',
    timelineData: {
      ...defaultDirectorTimeline(),
      global_prompt: options.prompt?.trim() ? options.prompt : '',
    },
  };
}

/** Stored data in which every field can be relied on. Keys of no use are dropped; names of older files are read. */
export function normalizeDirectorNodeData(stored: unknown): LtxDirectorNodeData {
  // Anything but a plain object is read as an empty one, which gives a node made of defaults.
  const data = isPlainObject(stored) ? stored : {};
  // Only the type is checked: a stored string is kept even if it is empty.
  const textElse = (value: unknown, fallback: string) => (typeof value === 'string' ? value : fallback);
  return {
    ...normalizeDirectorScalars(data),
    label: textElse(data.label, '导演台'),
    model: textElse(data.model, LTX_DIRECTOR_MODEL_ID),
    status: CANVAS_NODE_STATUSES.find((status) => status === data.status) ?? 'idle',
    resultVideoUrl: textElse(data.resultVideoUrl, ''),
    ...(typeof data.errorMessage === 'string' && { errorMessage: data.errorMessage }),
    timelineData: storedTimelineOf(data),
  };
}

function storedTimelineOf(data: Record<string, unknown>): LtxDirectorTimeline {
  const { timelineData, timeline_data, globalPrompt, inpaintAudio } = data;
  // timeline_data is read only where timelineData is null or absent; the two are not merged.
  const timeline = repairDirectorTimeline(timelineData ?? timeline_data);
  // The prompt inside the timeline wins over the one beside it.
  const prompt = timeline.global_prompt ? undefined : textOf(globalPrompt);
  // Beside a stored timelineData the outer switch is ignored, or it would override the timeline's
  // own on each load. Elsewhere an explicit false counts too, which is why undefined stands for
  // "not given".
  const inpaint = typeof inpaintAudio === 'boolean' && !timelineData ? inpaintAudio : undefined;
  // With nothing to move in, the timeline is returned as the same object, so normalizing a second
  // time does not look like a change.
  if (prompt === undefined && inpaint === undefined) return timeline;
  return {
    ...timeline,
    ...(prompt !== undefined && { global_prompt: prompt }),
    ...(inpaint !== undefined && { inpaint_audio: inpaint }),
  };
}

export function isDirectorGenerateReady({
  timelineData,
}: Pick<LtxDirectorNodeData, 'timelineData'>): boolean {
  // The same check guards the request, so both agree on what is ready. The reason is lost here;
  // whoever needs it must call the check directly and read the error.
  try {
    validateLtxDirectorRequest(timelineData);
    return true;
  } catch {
    return false;
  }
}
