/*
 * Translates a studio request into the fields of a remote node, with the film's layout packed as
 * JSON into one of them. The media come in as finished addresses; nothing is uploaded here. Size,
 * length and frame rate appear both as fields and inside the timeline, and both must come from the
 * same request to agree. The layout gives each segment its place, and the prompt and pictures are
 * then attached to it.
 */
import {
  QUORVEL_DEFAULT_NEGATIVE_PROMPT,
  QUORVEL_MODES,
  type QuorvelStudioRequest,
} from '../../../../common/generation';

/** The addresses at which the remote workflow finds the media. */
export interface StudioMedia {
  /**
   * Null leaves out the clip and makes the timeline one of images.
   */
  sourceVideoUrl: string | null;
  /**
   * Used in the mode "ads2v" alone; in the others it is ignored even when set.
   */
  referenceVideoUrl: string | null;
  imageUrls: string[];
}

/** The fields of the remote workflow's node, in its order. */
export function compileStudioFields(request: QuorvelStudioRequest, media: StudioMedia) {
  const { mode, negativePrompt, useDefaultNeg, width, height, refMaxSize, length, fps } = request;
  // The request's own prompt is not among these fields: it travels in the segments of
  // timeline_data.
  return {
    task_type: QUORVEL_MODES[mode].label,
    global_prompt: '',
    negative_prompt: useDefaultNeg ? QUORVEL_DEFAULT_NEGATIVE_PROMPT : negativePrompt,
    width,
    height,
    ref_max_size: refMaxSize,
    total_frames: length,
    frame_rate: fps,
    timeline_data: JSON.stringify(compileTimeline(request, media)),
    llm_auto_enhance: false,
  };
}

/** The film as the workflow's own editor would have saved it: version 4, cut into segments. */
function compileTimeline(request: QuorvelStudioRequest, media: StudioMedia) {
  const { mode, prompt, width, height, length, fps, refMaxSize, sourceSegments } = request;
  const source = media.sourceVideoUrl && makeClip(media.sourceVideoUrl, request);
  const showsReference = mode === 'ads2v' && media.referenceVideoUrl;
  const referenceVideo = showsReference ? makeClip(showsReference, request) : {};
  const refs = media.imageUrls.map((imageFile, index) => ({ index, imageFile, imageB64: '' }));
  // Segments differ only in id and place; they share the prompt, the pictures and the reference
  // film.
  const segments = layOutSegments(sourceSegments, length, fps).map((place) => ({
    id: newTimelineId(),
    ...place,
    prompt,
    taskType: '',
    refs,
    referenceVideo,
  }));
  return {
    version: 4,
    editMode: 'segment',
    totalFrames: length,
    frameRate: fps,
    ...(source && { video: source, videoClips: [source] }),
    global: {
      taskType: QUORVEL_MODES[mode].label,
      prompt: '',
      refs: [],
      referenceVideo,
      continuousReference: false,
      genImage: { imageFile: '' },
    },
    output: {
      mode: 'fixed',
      longEdge: 848,
      width,
      height,
      maxExportFrames: 0,
      exportMode: 'all',
      continuityEnabled: false,
      continuityOverlapFrames: 9,
    },
    runSelectEnabled: false,
    runSelection: [],
    segments,
    timelineMode: source ? 'video' : 'image',
    width,
    height,
    refMaxSize,
    gen: { defaultFrameCount: segments[0]?.length ?? length },
  };
}

/**
 * Places the pieces of a source, given in seconds, end to end on a film of so many frames. The first begins with the
 * film and the last takes what is left of it.
 */
export function layOutSegments(
  pieces: readonly { start: number; end: number }[] = [],
  total: number,
  fps: number,
): { start: number; length: number }[] {
  if (pieces.length === 0) return [{ start: 0, length: total }];
  // Turns seconds into a frame no lower than `least`, which gives a piece at least one frame.
  // Where the two clash, the end of the film wins.
  const frameAt = (seconds: number, least: number) =>
    Math.min(total, Math.max(least, Math.round(seconds * fps)));
  const placed: { start: number; length: number }[] = [];
  let next = 0;
  // Pieces of 0–2, 3–4 and 4–5 s at 10 frames a second in a film of 50 get 20, 10 and 20 frames.
  // The second starts at frame 20, where the first ended, not at 30, so the gap closes and its
  // frames fall to the last.
  for (const [index, piece] of pieces.toSorted((a, b) => a.start - b.start).entries()) {
    const isLast = index === pieces.length - 1;
    const first = index === 0 ? 0 : frameAt(piece.start, 0);
    const length = isLast ? total - next : frameAt(piece.end, first + 1) - first;
    placed.push({ start: next, length: Math.max(1, length) });
    // Must advance by the length as placed, raised to one frame, or the next segment would overlap
    // this one.
    next += Math.max(1, length);
  }
  return placed;
}

/**
 * Describes a file by the film that is ordered, without measuring it: 120 frames at 24 a second
 * give a duration of 5. The name is the last part of the address's path, without any query.
 */
function makeClip(url: string, { width, height, length, fps }: QuorvelStudioRequest) {
  return {
    id: newTimelineId(),
    fileName: new URL(url).pathname.split('/').at(-1) || 'media',
    videoFile: url,
    subfolder: '',
    type: 'input',
    width,
    height,
    duration: length / fps,
    nativeFps: null,
    nativeFrameCount: null,
    sourceFrameCount: length,
    storageWidth: width,
    storageHeight: height,
    frames: [],
    frameMap: [],
    deletedSourceRanges: [],
  };
}

/**
 * The time alone would repeat for segments made within the same millisecond; six random characters
 * from 0–9 and a–z tell them apart.
 */
function newTimelineId(): string {
  const random = Array.from({ length: 6 }, () => Math.floor(Math.random() * 36).toString(36));
  return `tl${Date.now().toString(36)}${random.join('')}`;
}
