/*
 * Draws one segment of either track as a card, placed and sized in percent of the visible frames,
 * with a picture, film or wave behind its button and a handle at each end. The card handles no
 * events itself; its data attributes tell the lanes around it what was pressed. For a video,
 * `Film` watches the player, mounts the video element when the playhead comes near and hands it to
 * the player. `Wave` draws its bars from the peaks of the audible part.
 */
import { memo, useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import type { DirectorAudioSegment, DirectorMainSegment } from '../../../common/generation';
import { useTranslation } from '../../language';
import { joinClassNames, Thumbnail, useMediaPageUrl } from '../../widgets';
import type { TimelinePlayer } from './TimelinePlayer';
import { visiblePeaks } from './visiblePeaks';

/** A film is loaded this long before the playhead reaches it. */
const AHEAD_SECONDS = 2;
/** A hand that rushes along the ruler opens none of those it passes. */
const OPENS_AFTER_MS = 80;
/** Stills are drawn in one size, so that none is loaded anew while its card is stretched. */
const STILL_WIDTH = 480;
const NAME_LENGTH = 22;

interface SegmentCardProps {
  segment: DirectorMainSegment | DirectorAudioSegment;
  visibleFrames: number;
  frameRate: number;
  isChosen: boolean;
  player: TimelinePlayer;
}

/** A segment on its track. `data-part` tells the timeline what a press has hold of. */
export const SegmentCard = memo((props: SegmentCardProps) => {
  const { segment, visibleFrames, frameRate, isChosen, player } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { id, type, start, length } = segment;
  const isSound = type === 'audio';
  // Tested because the field is not sure to hold a string; without a name the button gets no
  // title.
  const fileName = typeof segment.fileName === 'string' ? segment.fileName : '';
  const handle = (part: 'left' | 'right', label: string) => (
    <button
      type="button"
      tabIndex={-1}
      className="director-segment__handle"
      data-part={part}
      aria-label={label}
      title={label}
    />
  );
  return (
    <div
      className={joinClassNames('director-segment', `director-segment--${type}`)}
      data-segment={id}
      data-chosen={isChosen || undefined}
      style={{ left: percent(start, visibleFrames), width: percent(length, visibleFrames) }}
    >
      {isSound ? (
        <Wave segment={segment} />
      ) : (
        type !== 'text' &&
        segment.assetUrl && (
          <>
            <Thumbnail url={segment.assetUrl} width={STILL_WIDTH} />
            {type === 'video' && <Film segment={segment} frameRate={frameRate} player={player} />}
          </>
        )
      )}
      <button
        type="button"
        className="director-segment__body"
        data-part="move"
        aria-pressed={isChosen}
        title={fileName || undefined}
      >
        {type === 'text' ? (
          <span className="director-segment__words" data-empty={!segment.prompt || undefined}>
            {segment.prompt || text('segmentPromptPlaceholder')}
          </span>
        ) : (
          <>
            <span className="director-segment__head">
              <b>{text(`segmentType.${type}`)}</b>
              <span className="tl-one-line">{truncateFileName(fileName)}</span>
              {!isSound && segment.isEndFrame && <em>{text('isEndFrame')}</em>}
            </span>
            {!isSound && segment.prompt && (
              <span className="director-segment__caption tl-one-line">{segment.prompt}</span>
            )}
          </>
        )}
      </button>
      {handle('left', text(isSound ? 'trimLeft' : 'resizeLeft'))}
      {handle('right', text(isSound ? 'trimRight' : 'resizeRight'))}
    </div>
  );
});

/**
 * Start 48 of 240 visible frames gives 20%. `visibleFrames` must be above 0, or the result is no
 * valid length.
 */
export const percent = (frames: number, visibleFrames: number) => `${(frames / visibleFrames) * 100}%`;

/**
 * The ellipsis counts towards the limit: a name of 22 characters stays whole, one of 30 keeps its
 * first 21 and the ellipsis.
 */
export function truncateFileName(name: string): string {
  return name.length > NAME_LENGTH ? `${name.slice(0, NAME_LENGTH - 1)}…` : name;
}

interface FilmProps extends Pick<SegmentCardProps, 'frameRate' | 'player'> {
  segment: DirectorMainSegment;
}

/** The film itself lies over its still only while the playhead is there: sixty open films are too many for a window. */
function Film({ segment, frameRate, player }: FilmProps) {
  const { id, start, length, assetUrl } = segment;
  // The snapshot is true or false and not the frame, so the film redraws when the answer flips and
  // not at each step. A segment of 50 frames from 100 on, at 24 a second, is near from frame 52 up
  // to but not including 150.
  const isNear = useSyncExternalStore(
    player.subscribe,
    () => player.frame >= start - AHEAD_SECONDS * frameRate && player.frame < start + length,
  );
  const [isOpen, setOpen] = useState(false);
  // If the playhead has gone by within the wait, the cleanup cancels the opening and the video is
  // not mounted. Closing goes through a timer of 0 and so does not linger.
  useEffect(() => {
    const wait = setTimeout(() => setOpen(isNear), isNear ? OPENS_AFTER_MS : 0);
    return () => clearTimeout(wait);
  }, [isNear]);
  // Kept the same between renders, since React would detach and attach the video again for a new
  // ref function.
  const attach = useCallback((film: HTMLVideoElement) => player.attachFilm(id, film), [player, id]);
  const address = useMediaPageUrl(typeof assetUrl === 'string' ? assetUrl : undefined);
  // Until there is an address, the still underneath remains in view.
  if (!isOpen || !address) return null;
  return <video ref={attach} src={address} muted playsInline preload="auto" draggable={false} />;
}

/** The wave of what can be heard of the sound, as one path. */
function Wave({ segment }: { segment: DirectorAudioSegment }) {
  const peaks = visiblePeaks(segment);
  // An empty list would also give the drawing a width of 0.
  if (peaks.length === 0) return null;
  // Heights are relative to the loudest peak in view: 0.2 and 0.4 become 50 and 100. The floor of
  // 0.01 keeps silence from dividing by zero, and a silent bar still gets a height of 8.
  const loudest = Math.max(0.01, ...peaks);
  const bars = peaks.map((peak, at) => {
    const height = Math.max(8, (peak / loudest) * 100);
    // Each bar is one unit wide and centred on the middle line: the first one, 50 high, becomes
    // `M0.5 25.0v50.0`.
    return `M${at + 0.5} ${(50 - height / 2).toFixed(1)}v${height.toFixed(1)}`;
  });
  // One unit of width per peak, stretched freely, so the wave fills its card at whatever width.
  return (
    <svg
      className="director-segment__wave"
      viewBox={`0 0 ${peaks.length} 100`}
      preserveAspectRatio="none"
      aria-hidden="true"
    >
      <path d={bars.join('')} />
    </svg>
  );
}
