import {
  type DirectorMainSegment,
  type LtxDirectorScalars,
  type LtxDirectorTimeline,
  syncNormalRange,
} from '../../../../common/generation';

/** What editors keep on a timeline for themselves. */
const UI_ONLY_KEYS = new Set([
  'imgObj',
  'videoEl',
  '_isSeeking',
  'thumbnails',
  '_extractingThumbs',
  '_sSecs',
  '_lSecs',
  '_tSecs',
  '_dSecs',
  '_uploading',
  '_blobUrl',
  '_decoding',
  '_audioBuffer',
  'imageB64',
  'audioB64',
]);

/** The tracks, with the names under which the remote workflow finds their files. */
const TRACK_FILES = {
  segments: 'imageFile',
  audioSegments: 'audioFile',
  motionSegments: 'videoFile',
} as const;
type Track = keyof typeof TRACK_FILES;

interface Media {
  type?: string;
  assetUrl?: string;
  imageB64?: unknown;
}

/** The addresses of all files of a timeline. Raises the first that is missing. */
export function filesOf(timeline: LtxDirectorTimeline): string[] {
  const tracks = Object.keys(TRACK_FILES) as Track[];
  const media: [name: string, medium: Media][] = tracks.flatMap((track) =>
    timeline[track].map((segment, index): [string, Media] => [nameOf(track, index, segment), segment]),
  );
  if (timeline.retakeVideo) media.push(['retakeVideo', timeline.retakeVideo as Media]);
  return media.flatMap(([name, medium]) => {
    if (!medium.assetUrl && needsFile(medium)) throw new Error(`${name} missing assetUrl`);
    return medium.type === 'text' ? [] : (medium.assetUrl ?? []);
  });
}

/** A guiding video may do without, unless it is a picture that was only pasted in. */
function needsFile({ type = '', imageB64 }: Media): boolean {
  return ['image', 'video', 'audio'].includes(type) || (type !== 'text' && Boolean(imageB64));
}

/** The fields of the remote workflow's node, in its order. `uploads` holds the new address of each stored file. */
export function compileDirectorFields(
  timeline: LtxDirectorTimeline,
  scalars: LtxDirectorScalars,
  uploads: ReadonlyMap<string, string>,
) {
  const withFile = (name: string, field: string, { assetUrl, ...segment }: Media) => {
    if (!assetUrl || segment.type === 'text') return segment;
    const url = uploads.get(assetUrl);
    if (!url?.startsWith('https://')) throw new Error(`${name} missing OSS upload`);
    return { ...segment, [field]: url };
  };
  const track = (name: Track) =>
    timeline[name].map((segment, index) =>
      withFile(nameOf(name, index, segment), TRACK_FILES[name], segment),
    );
  const sent = {
    ...syncNormalRange(timeline, scalars),
    segments: track('segments'),
    audioSegments: track('audioSegments'),
    motionSegments: track('motionSegments'),
    retakeVideo: timeline.retakeVideo && withFile('retakeVideo', 'imageFile', timeline.retakeVideo as Media),
  };
  const { override_audio, ...settings } = scalars;
  return {
    timeline_data: JSON.stringify(sent, (key, value) => (UI_ONLY_KEYS.has(key) ? undefined : value)),
    ...segmentFieldsOf(timeline.segments, scalars),
    ...settings,
    inpaint_audio: timeline.inpaint_audio,
    override_audio,
    timeline_ui: '',
  };
}

/**
 * The segments that show in the normal range, in the order of the film: their prompts, lengths in frames and the
 * strengths of their pictures, one entry each. A text guides by no picture.
 */
function segmentFieldsOf(segments: readonly DirectorMainSegment[], scalars: LtxDirectorScalars) {
  const [first, end] = [scalars.start_frame, scalars.start_frame + scalars.duration_frames];
  const shown = segments
    .map((segment) => {
      const length = Math.min(end, segment.start + segment.length) - Math.max(first, segment.start);
      return { ...segment, length };
    })
    .filter(({ length }) => length > 0)
    .toSorted((a, b) => a.start - b.start);
  return {
    local_prompts: shown.map(({ prompt }) => prompt.trim()).join(' | '),
    segment_lengths: shown.map(({ length }) => length).join(','),
    guide_strength: shown
      .map((segment) => (segment.type === 'text' ? 0 : (segment.guideStrength ?? 1)))
      .join(','),
  };
}

function nameOf(track: string, index: number, { id }: { id: string }): string {
  return `${track}[${index}] id=${id}`;
}
