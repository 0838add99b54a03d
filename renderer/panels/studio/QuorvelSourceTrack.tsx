/*
 * Plays a source film and lets the user divide it into pieces: at scene cuts, evenly, at the
 * playhead or by dragging the joints. The pieces belong to the caller: each finished change goes
 * out through onChange and comes back as the segments prop, while a joint under the hand moves
 * only in a local copy. A film that needs pieces and has none is planned as soon as the track is
 * mounted. While a plan runs, playing, seeking and cutting cannot be started, so that its result
 * does not replace work done in the meantime.
 */
import { Pause, Play } from 'lucide-react';
import { type PointerEvent, useEffect, useRef, useState } from 'react';
import type { QuorvelSourceSegment } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import {
  isValidSourceSegmentLength,
  needsSegmentation,
  QUORVEL_MAX_SEGMENT_SECONDS,
  sourceSegmentLength,
  sourceSegmentsOrWhole,
  splitSourceEvenly,
  splitSourceSegmentAt,
} from '../../../common/generation';
import { useTranslation } from '../../language';
import { type SourceVideo, splitSourceAtSceneCuts } from '../../stores';
import { Button, IconButton, Input, Notice, useIsMounted, useWidth } from '../../widgets';
import { TrackSlider } from '../frame/TrackSlider';
import { useDockKeys } from '../frame/useDockKeys';
import { Waiting } from '../frame/Waiting';
import { FilmPieces, shareAt, useJointDrag } from './FilmPieces';
import {
  formatSourceDuration,
  formatSourceSeconds,
  formatVideoInfo,
  sourceRulerTicks,
  sourceSegmentLabel,
} from './sourceLabels';
import { useFilmPreview } from './useFilmPreview';
import './QuorvelSourceTrack.css';

const LIMIT = { max: QUORVEL_MAX_SEGMENT_SECONDS };

interface SourceTrackProps {
  assetUrl: string;
  /** Mounted anew for each film. */
  film: SourceVideo;
  /**
   * Null, undefined and an empty list all mean that there are no pieces yet.
   */
  segments: QuorvelSourceSegment[] | null | undefined;
  /**
   * Gets the full new list, not a single piece.
   */
  onChange(segments: QuorvelSourceSegment[]): void;
}

/** A source film and the pieces in which it is sent: the model takes ten seconds at a time. */
export function QuorvelSourceTrack({ assetUrl, film, segments, onChange }: SourceTrackProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.quorvelStudio.sourceTrack.${key}`);
  const { durationSec: duration, videoInfo } = film;
  const preview = useFilmPreview(duration);
  // Kept as text, so that the field can be empty while a number is typed. It starts with the
  // number of stored pieces, or 3 without any, and later follows a plan or a split; dragging a
  // joint does not change how many there are.
  const [count, setCount] = useState(String(segments?.length || 3));
  // Runs only when a plan succeeds while the track is still mounted, and brings the count field in
  // line with the pieces found.
  const { isPlanning, failure, plan } = usePlan(assetUrl, duration, (planned) => {
    onChange(planned);
    setCount(String(planned.length));
  });

  const needsPieces = needsSegmentation(duration, QUORVEL_MAX_SEGMENT_SECONDS);
  // Once for each film that came without pieces.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    // Stored pieces may have been adjusted by hand, so they are not planned again when the dock is
    // reopened.
    if (!needsPieces || segments?.length) return;
    // The play button is disabled during a plan, so a film left running could not be stopped with
    // it.
    preview.pause();
    // The promise can be dropped because plan turns a failure into state itself.
    void plan();
  }, []);

  // What is shown includes the joint under the hand, whereas onChange hears of it once, at the
  // drop.
  const { shown, drag } = useJointDrag(sourceSegmentsOrWhole(segments, duration), duration, onChange);
  // Judged by what is shown, so the warning comes and goes while a joint is still being dragged.
  const isTooLong = shown.some((segment) => !isValidSourceSegmentLength(sourceSegmentLength(segment)));

  function split(): void {
    // At the very start there is nothing to cut off, so the middle is taken: a film of 8 seconds
    // with its playhead at 0 is cut at 4.
    const at = preview.seconds > 0 ? preview.seconds : duration / 2;
    const parts = splitSourceSegmentAt(shown, at);
    // An unchanged number of pieces means that no cut was made there; the caller then gets no
    // needless update.
    if (parts.length === shown.length) return;
    onChange(parts);
    setCount(String(parts.length));
  }

  const box = useRef<HTMLDivElement>(null);
  // Disabling the button does not stop the keyboard, so the key needs its own check for a running
  // plan.
  useDockKeys(box, { onPlay: () => !isPlanning && preview.toggle() });
  const strip = useWidth();
  // Places marks by percentage, so they keep their position at any width: second 5 of 20 lies at
  // 25%.
  const share = (seconds: number) => `${(seconds / duration) * 100}%`;

  function pressStrip(event: PointerEvent<HTMLElement>): void {
    if (event.button !== 0 || isPlanning) return;
    // With the pointer captured, moves still arrive here after the hand has left the strip.
    event.currentTarget.setPointerCapture(event.pointerId);
    // The press itself seeks, so a click without any move is enough.
    moveOnStrip(event);
  }
  function moveOnStrip({ currentTarget, pointerId, clientX }: PointerEvent<HTMLElement>): void {
    // Only a press on the strip captures its pointer, so hovering does nothing, and neither do
    // moves that bubble up from a joint being dragged. On a strip 400 pixels wide, a pointer 100
    // pixels from its left edge gives 0.25, which is second 2 of an 8 second film.
    if (currentTarget.hasPointerCapture(pointerId)) preview.seek(shareAt(currentTarget, clientX) * duration);
  }

  return (
    <div ref={box} className="source-track">
      <div className="source-track__preview">
        <video src={film.playbackUrl} muted playsInline preload="auto" draggable={false} {...preview.film} />
        <div>
          <IconButton
            label={t(`canvas.ltxDirector.${preview.isPlaying ? 'pause' : 'play'}`)}
            disabled={isPlanning}
            onClick={preview.toggle}
          >
            {preview.isPlaying ? <Pause size={16} /> : <Play size={16} />}
          </IconButton>
          <TrackSlider
            label={t('canvas.ltxDirector.playhead')}
            value={preview.seconds}
            max={duration}
            step={0.01}
            disabled={isPlanning}
            onChange={preview.seek}
          />
        </div>
      </div>
      <div className="source-track__tools">
        <p className="source-track__facts">
          <b>{formatSourceSeconds(preview.seconds)}s</b>
          {[formatSourceDuration(duration), formatVideoInfo(videoInfo)].filter(Boolean).join(' · ')}
        </p>
        <div>
          <Button disabled={isPlanning} onClick={split}>
            {text('addSplit')}
          </Button>
          <Button tone="primary" disabled={isPlanning} onClick={() => void plan()}>
            {text('smartSplit')}
          </Button>
        </div>
        <div>
          {/* biome-ignore lint/a11y/noLabelWithoutControl: the field is in it */}
          <label>
            {text('segmentCount')}
            <Input
              type="number"
              className="tl-input--bar"
              min={1}
              value={count}
              onChange={({ target }) => setCount(target.value)}
            />
          </label>
          <Button disabled={isPlanning} onClick={() => onChange(splitSourceEvenly(duration, Number(count)))}>
            {text('equalSplit')}
          </Button>
        </div>
        <div role="status">
          {isPlanning && <Waiting text={text('planning')} />}
          {!isPlanning && !needsPieces && t('canvas.quorvelStudio.sourceTrack.noSplitNeeded', LIMIT)}
        </div>
        {!isPlanning && failure && <Notice tone="danger">{failure}</Notice>}
        {!isPlanning && isTooLong && (
          <Notice tone="warning">{t('canvas.quorvelStudio.sourceTrack.segmentTooLong', LIMIT)}</Notice>
        )}
      </div>
      <div className="source-track__ruler" aria-hidden="true">
        {sourceRulerTicks(duration).map((tick) => (
          <span key={tick} style={{ left: share(tick) }}>
            {formatSourceSeconds(tick)}
          </span>
        ))}
      </div>
      <div
        ref={strip.attach}
        className="source-track__strip"
        onPointerDown={pressStrip}
        onPointerMove={moveOnStrip}
      >
        <FilmPieces
          url={film.playbackUrl}
          duration={duration}
          width={strip.width}
          pieces={shown}
          labelOf={({ start, end }) => sourceSegmentLabel(start, end, videoInfo?.fps)}
          drag={isPlanning ? undefined : drag}
        />
        <i className="source-track__playhead" style={{ left: share(preview.seconds) }} />
      </div>
    </div>
  );
}

/** Finds where the film can be cut. */
function usePlan(assetUrl: string, duration: number, onPlanned: (segments: QuorvelSourceSegment[]) => void) {
  // Each update replaces the whole object, so starting a plan also clears the failure of the last
  // one.
  const [state, setState] = useState<{ isPlanning: boolean; failure?: string }>({ isPlanning: false });
  const isMounted = useIsMounted();
  async function plan(): Promise<void> {
    setState({ isPlanning: true });
    try {
      const planned = await splitSourceAtSceneCuts(assetUrl, duration);
      // The track may have been closed or mounted for another film in the meantime. Its late
      // result must not be stored as the pieces of whatever is there now.
      if (isMounted.current) onPlanned(planned);
      setState({ isPlanning: false });
    } catch (error) {
      // This also ends the planning state; without it the controls would stay disabled after a
      // failure.
      setState({ isPlanning: false, failure: messageOf(error) });
    }
  }
  return { ...state, plan };
}
