import { Clapperboard, ClipboardPaste, Image, Plus, Type } from 'lucide-react';
import { memo, type PointerEvent, type ReactNode, useMemo, useSyncExternalStore } from 'react';
import {
  type LtxDirectorTimeline,
  segmentBoundaries,
  snapSegmentStart,
  snapThresholdFrames,
  type TimelineGap,
  timelineGaps,
  timelineSnapPoints,
} from '../../../common/generation';
import { useTranslation } from '../../language';
import { Menu, type MenuEntry, Switch } from '../../widgets';
import type { DragPart } from './dragSegment';
import { percent, SegmentCard } from './SegmentCard';
import type { TimelinePlayer } from './TimelinePlayer';
import { rulerTicks } from './timelineScale';
import type { useSegmentDrag } from './useSegmentDrag';
import type { useTimelineView } from './useTimelineView';

/** A narrower gap has no room for its button. */
const MIN_GAP_SHARE = 0.04;

export type MediaKind = 'image' | 'video' | 'audio';

interface DirectorTimelineProps {
  /** As the hand leaves it at this moment. */
  timeline: LtxDirectorTimeline;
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
  const width = view.width * view.zoom;
  const joints = useMemo(() => segmentBoundaries(segments), [segments]);

  function press(event: PointerEvent<HTMLElement>): void {
    const held = (event.target as HTMLElement).closest<HTMLElement>('[data-part]');
    if (event.button !== 0 || !held) return;
    player.stop();
    const segmentId = held.closest<HTMLElement>('[data-segment]')!.dataset.segment!;
    props.onChoose(segmentId);
    const part = held.dataset.part as DragPart;
    drag.begin(event, { part, segmentId, rightId: held.dataset.right });
  }

  function pressRuler(event: PointerEvent<HTMLElement>): void {
    if (event.button !== 0) return;
    event.currentTarget.setPointerCapture(event.pointerId);
    movePlayhead(event);
  }
  function movePlayhead({ currentTarget, pointerId, clientX }: PointerEvent<HTMLElement>): void {
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    const { left, width } = currentTarget.getBoundingClientRect();
    const frame = ((clientX - left) / Math.max(1, width)) * visibleFrames;
    const points = timelineSnapPoints(outputFrames, [...segments, ...audioSegments]);
    player.seek(snapSegmentStart(frame, 0, points, snapThresholdFrames(width, visibleFrames)));
  }

  const card = { visibleFrames, frameRate, player };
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
          const segment = (target as HTMLElement).closest<HTMLElement>('[data-segment]');
          if (segment) props.onChoose(segment.dataset.segment!);
        }}
      >
        <div className="director-timeline__ruler" onPointerDown={pressRuler} onPointerMove={movePlayhead}>
          <Ticks seconds={visibleFrames / frameRate} width={width} />
        </div>
        <div className="director-timeline__track">
          <Gaps {...props} track={segments} kinds={MAIN_GAP_KINDS} />
          {segments.map((segment) => (
            <SegmentCard key={segment.id} segment={segment} isChosen={segment.id === chosenId} {...card} />
          ))}
          {joints.map(({ leftId, rightId, boundary }) => (
            <span key={`${leftId} ${rightId}`} data-segment={leftId}>
              <button
                type="button"
                tabIndex={-1}
                className="director-timeline__joint"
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
          <Gaps {...props} track={audioSegments} kinds={AUDIO_GAP_KINDS} />
          {audioSegments.map((segment) => (
            <SegmentCard key={segment.id} segment={segment} isChosen={segment.id === chosenId} {...card} />
          ))}
        </div>
        {beyond}
        <Playhead player={player} visibleFrames={visibleFrames} />
      </div>
    </div>
  );
}

const Ticks = memo(({ seconds, width }: { seconds: number; width: number }) =>
  rulerTicks(seconds, width).map((tick) => (
    <span key={tick} style={{ left: percent(tick, Math.max(0.001, seconds)) }}>
      {tick.toFixed(2)}
    </span>
  )),
);

function Playhead({ player, visibleFrames }: { player: TimelinePlayer; visibleFrames: number }) {
  const frame = useSyncExternalStore(player.subscribe, () => player.frame);
  return <i className="director-timeline__playhead" style={{ left: percent(frame, visibleFrames) }} />;
}

const MAIN_GAP_KINDS = ['text', 'image', 'video'] as const;
const AUDIO_GAP_KINDS = ['audio'] as const;
const GAP_ENTRIES: Record<'text' | MediaKind, { label: string; icon: ReactNode }> = {
  text: { label: 'gapTextSegment', icon: <Type size={16} /> },
  image: { label: 'gapImageSegment', icon: <Image size={16} /> },
  video: { label: 'gapVideoSegment', icon: <Clapperboard size={16} /> },
  audio: { label: 'gapAudioSegment', icon: <Plus size={16} /> },
};

interface GapsProps
  extends Pick<DirectorTimelineProps, 'visibleFrames' | 'outputFrames' | 'player' | 'drag' | 'onFillGap'> {
  track: LtxDirectorTimeline['segments' | 'audioSegments'];
  kinds: readonly ('text' | MediaKind)[];
}

/** Where something can be put between others. They would only be in the way of a hand that moves something. */
function Gaps({ track, kinds, visibleFrames, outputFrames, player, drag, onFillGap }: GapsProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const gaps = useMemo(() => timelineGaps(track, outputFrames), [track, outputFrames]);
  if (drag.part) return null;
  return gaps
    .filter(({ frameStart, frameEnd }) => frameEnd - frameStart >= MIN_GAP_SHARE * visibleFrames)
    .map((gap) => {
      const entries: MenuEntry[] = kinds.map((kind) => ({
        label: text(GAP_ENTRIES[kind].label),
        icon: GAP_ENTRIES[kind].icon,
        onSelect: () => onFillGap(gap, kind),
      }));
      if (kinds === MAIN_GAP_KINDS) {
        entries.push({
          label: text('pasteSegment'),
          icon: <ClipboardPaste size={16} />,
          hint: text('pasteSegmentDisabled'),
          disabled: true,
          onSelect: () => undefined,
        });
      }
      return (
        <Menu
          key={gap.frameStart}
          entries={entries}
          onOpenChange={() => player.stop()}
          trigger={
            <button
              type="button"
              className="director-timeline__gap"
              aria-label={text('addInGap')}
              title={text('addInGap')}
              style={{ left: percent((gap.frameStart + gap.frameEnd) / 2, visibleFrames) }}
            >
              <Plus size={16} />
            </button>
          }
        />
      );
    });
}
