/*
 * Draws the ruler, the main and the audio track, the joints and the playhead on one common scale,
 * where a place is a percentage of the visible frames. Presses bubble up to the lanes, which read
 * from data attributes what was hit, choose that segment and start the drag. Changes to the
 * timeline leave through the callbacks in the props. The playhead takes another way: the ruler
 * tells the player where to go, and the player's subscription moves the line, so the tracks need
 * not be drawn again for it.
 */
import { memo, type PointerEvent, useEffect, useMemo, useSyncExternalStore } from 'react';
import {
  type LtxDirectorTimeline,
  segmentBoundaries,
  snapSegmentStart,
  snapThresholdFrames,
  type TimelineGap,
  timelineSnapPoints,
} from '../../../common/generation';
import { useTranslation } from '../../language';
import { Switch } from '../../widgets';
import type { DragPart } from './dragSegment';
import { percent, SegmentCard } from './SegmentCard';
import { AUDIO_GAP_KINDS, MAIN_GAP_KINDS, type MediaKind, TimelineGaps } from './TimelineGaps';
import type { TimelinePlayer } from './TimelinePlayer';
import { rulerTicks } from './timelineScale';
import type { useSegmentDrag } from './useSegmentDrag';
import type { useTimelineView } from './useTimelineView';

interface DirectorTimelineProps {
  /** As the hand leaves it at this moment. */
  timeline: LtxDirectorTimeline;
  /**
   * The frames that fill the whole width of the lanes. Where they exceed `outputFrames`, the
   * stretch after the end of the film is marked.
   */
  visibleFrames: number;
  outputFrames: number;
  frameRate: number;
  chosenId: string | undefined;
  player: TimelinePlayer;
  view: ReturnType<typeof useTimelineView>;
  drag: ReturnType<typeof useSegmentDrag>;
  onChoose(segmentId: string): void;
  onInpaintAudio(isOn: boolean): void;
  onFillGap(gap: TimelineGap, kind: 'text' | MediaKind): void;
}

/** Ruler and tracks. Presses are heard by the lanes, whatever they have hold of: sixty cards need no handlers. */
export function DirectorTimeline(props: DirectorTimelineProps) {
  const { timeline, visibleFrames, outputFrames, frameRate, chosenId, player, view, drag } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { segments, audioSegments } = timeline;
  // In pixels: a view 800 wide at zoom 3 gives lanes of 2400, and the percentages inside them
  // stretch along.
  const width = view.width * view.zoom;
  const joints = useMemo(() => segmentBoundaries(segments), [segments]);

  // A card's handles and body and the joints carry `data-part`, and each of them lies inside an
  // element with `data-segment`, so the second lookup finds one. A press on the ruler finds no
  // part and ends here, after `pressRuler` has dealt with it.
  function press(event: PointerEvent<HTMLElement>): void {
    const held = (event.target as HTMLElement).closest<HTMLElement>('[data-part]');
    if (event.button !== 0 || !held) return;
    player.stop();
    const segmentId = held.closest<HTMLElement>('[data-segment]')!.dataset.segment!;
    props.onChoose(segmentId);
    const part = held.dataset.part as DragPart;
    // For a joint `segmentId` is the segment on its left and `rightId` the one on its right; other
    // parts have no `data-right`, so `rightId` is undefined.
    drag.begin(event, { part, segmentId, rightId: held.dataset.right });
  }

  function pressRuler(event: PointerEvent<HTMLElement>): void {
    if (event.button !== 0) return;
    // Capture has to come before the call below, which ignores a pointer that is not captured. It
    // also keeps the moves coming when the hand leaves the ruler.
    event.currentTarget.setPointerCapture(event.pointerId);
    movePlayhead(event);
  }
  function movePlayhead({ currentTarget, pointerId, clientX }: PointerEvent<HTMLElement>): void {
    // Without this check merely hovering over the ruler would move the playhead.
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    const { left, width } = currentTarget.getBoundingClientRect();
    // A ruler 1000 wide that starts at 100 and shows 200 frames puts a pointer at 350 on frame 50.
    // The lower bound of 1 keeps a ruler without width from dividing by zero.
    const frame = ((clientX - left) / Math.max(1, width)) * visibleFrames;
    // The playhead catches on the segments of both tracks. The threshold is worked out from the
    // width as measured on screen, so it goes along with the zoom.
    const points = timelineSnapPoints(outputFrames, [...segments, ...audioSegments]);
    player.seek(snapSegmentStart(frame, 0, points, snapThresholdFrames(width, visibleFrames)));
  }

  // Spread into single props, which compare equal from one render to the next, so `memo` can skip
  // the cards whose segment and choice are unchanged.
  const card = { visibleFrames, frameRate, player };
  // They would only be in the way of a hand that moves something.
  const gaps = { visibleFrames, outputFrames, onOpen: player.stop, onFill: props.onFillGap };
  const beyond = outputFrames < visibleFrames && (
    <i className="director-timeline__beyond" style={{ left: percent(outputFrames, visibleFrames) }} />
  );
  return (
    <div ref={view.attach} className="director-timeline" data-dragging={drag.part}>
      <div className="director-timeline__rail">
        <span />
        <span>
          <b>{text('trackMain')}</b>
        </span>
        <span>
          <b>{text('trackAudio')}</b>
          <span className="director-timeline__inpaint" title={text('inpaintAudio')}>
            <Switch
              size="sm"
              label={text('inpaintAudio')}
              checked={timeline.inpaint_audio}
              onChange={props.onInpaintAudio}
            />
            <span>{text('inpaintAudio')}</span>
          </span>
        </span>
      </div>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons in it are pressed */}
      {/* biome-ignore lint/a11y/useKeyWithClickEvents: a key presses the buttons too */}
      <div
        className="director-timeline__lanes"
        style={{ width }}
        onPointerDown={press}
        {...drag.handlers}
        onClick={({ target }) => {
          // A key on a card's button makes a click with no pointer press before it, so the choice
          // is made here as well. After a mouse press it merely repeats the same choice.
          const segment = (target as HTMLElement).closest<HTMLElement>('[data-segment]');
          if (segment) props.onChoose(segment.dataset.segment!);
        }}
      >
        <div className="director-timeline__ruler" onPointerDown={pressRuler} onPointerMove={movePlayhead}>
          <Ticks seconds={visibleFrames / frameRate} width={width} />
        </div>
        <div className="director-timeline__track">
          {!drag.part && <TimelineGaps {...gaps} track={segments} kinds={MAIN_GAP_KINDS} />}
          {segments.map((segment) => (
            <SegmentCard key={segment.id} segment={segment} isChosen={segment.id === chosenId} {...card} />
          ))}
          {joints.map(({ leftId, rightId, boundary }) => (
            <span key={`${leftId} ${rightId}`} data-segment={leftId}>
              <button
                type="button"
                tabIndex={-1}
                className="track-joint"
                data-part="joint"
                data-right={rightId}
                aria-label={text('rollJoint')}
                title={text('rollJoint')}
                style={{ left: percent(boundary, visibleFrames) }}
              />
            </span>
          ))}
        </div>
        <div className="director-timeline__track">
          {!drag.part && <TimelineGaps {...gaps} track={audioSegments} kinds={AUDIO_GAP_KINDS} />}
          {audioSegments.map((segment) => (
            <SegmentCard key={segment.id} segment={segment} isChosen={segment.id === chosenId} {...card} />
          ))}
        </div>
        {beyond}
        <Playhead player={player} visibleFrames={visibleFrames} view={view} />
      </div>
    </div>
  );
}

/**
 * 240 frames at 24 a second are 10 seconds, so the tick 2.5 stands at 25%. The floor of 0.001
 * keeps an empty scale from dividing by zero.
 */
const Ticks = memo(({ seconds, width }: { seconds: number; width: number }) =>
  rulerTicks(seconds, width).map((tick) => (
    <span key={tick} style={{ left: percent(tick, Math.max(0.001, seconds)) }}>
      {tick.toFixed(2)}
    </span>
  )),
);

/**
 * A component of its own, so that a step of the playhead redraws this line and not the cards.
 */
function Playhead({
  player,
  visibleFrames,
  view,
}: Pick<DirectorTimelineProps, 'player' | 'visibleFrames' | 'view'>) {
  const frame = useSyncExternalStore(player.subscribe, () => player.frame);
  // It has no dependency list on purpose: it must run after each new frame. The view is given a
  // share of the whole, 0.25 for frame 60 of 240, and is left where it is while nothing plays.
  useEffect(() => {
    if (player.isPlaying) view.follow(frame / visibleFrames);
  });
  return <i className="director-timeline__playhead" style={{ left: percent(frame, visibleFrames) }} />;
}
