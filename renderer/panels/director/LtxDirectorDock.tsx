/*
 * Holds the dock in which the timeline of one node is edited. The stored timeline comes from the
 * node's data and passes through the drag, which hands back the state to draw; a drop writes the
 * result to the node. The choice of a segment, the folding and the player live here and not in the
 * node. Edits are computed as new data by shared functions and sent through `onUpdate`, except the
 * removal of a segment, which goes through the canvas store as a step that can be undone.
 */
import {
  AudioLines,
  ChevronDown,
  ChevronUp,
  Clapperboard,
  Image,
  type LucideIcon,
  Trash2,
  Type,
} from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { mapNodes, patchData } from '../../../common/canvas';
import {
  appendDirectorTextSegment,
  type DirectorAudioSegment,
  type DirectorMainSegment,
  insertDirectorTextSegmentInGap,
  patchDirectorSegment,
  refreshSecondsMirrors,
  removeDirectorSegment,
  setDirectorInpaintAudio,
  type TimelineGap,
  timelineVisibleFrames,
} from '../../../common/generation';
import { useTranslation } from '../../language';
import { useCanvasStore } from '../../stores';
import { Button, IconButton, NumberField, Spinner } from '../../widgets';
import { useDockEscape } from '../frame/useDockEscape';
import { useDockKeys } from '../frame/useDockKeys';
import type { NodeDockProps } from '../panelTypes';
import { directorPatch } from './addAsset';
import { DirectorTimeline } from './DirectorTimeline';
import { SegmentPrompt } from './SegmentPrompt';
import type { MediaKind } from './TimelineGaps';
import { TimelinePlayer } from './TimelinePlayer';
import { TimelineZoom } from './TimelineZoom';
import { PlayheadTime, Transport } from './Transport';
import { useAdding } from './useAdding';
import { useSegmentDrag } from './useSegmentDrag';
import { useTimelineView } from './useTimelineView';
import { useWaves } from './useWaves';
import './LtxDirectorDock.css';

/** The timeline of a film: what is seen and heard when, and what each part of it should show. */
export function LtxDirectorDock({ nodeId, data, onUpdate, onClose }: NodeDockProps<'ltxDirector'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { timelineData, duration_frames: outputFrames } = data;
  // Frames are divided by it throughout the dock, so a rate of 0 must not get through.
  const frameRate = Math.max(1, data.frame_rate);
  // Segments that tell their seconds already stay the same objects while a hand moves others.
  const stored = useMemo(() => refreshSecondsMirrors(timelineData, frameRate), [timelineData, frameRate]);
  // Measured on the stored timeline, so the scale does not shift under a moving hand unless the
  // drag supplies one of its own.
  const visibleFrames = timelineVisibleFrames(stored, outputFrames);

  const [isFolded, setFolded] = useState(false);
  // Just the id is kept and the segment is looked up at each render, so an id that is no longer on
  // the timeline counts as no choice.
  const [chosenId, choose] = useState<string>();
  // Made in the initializer, so one player lasts as long as the dock is mounted.
  const [player] = useState(() => new TimelinePlayer());
  // The player is shown the stored timeline and not the dragged one, so a segment under the hand
  // does not reach it before the drop.
  useEffect(
    () => player.show({ timeline: stored, frameRate, visibleFrames }),
    [player, stored, frameRate, visibleFrames],
  );
  // Kept apart from the effect above: with the timeline among its dependencies, the player would
  // be closed at each edit.
  useEffect(() => () => player.close(), [player]);
  useWaves(nodeId, stored.audioSegments);

  const view = useTimelineView(visibleFrames / frameRate);
  const drag = useSegmentDrag({
    timeline: stored,
    // A function, because the dock does not redraw when the playhead moves; a plain value would
    // hold the frame of the last render.
    surroundings: () => ({ frameRate, visibleFrames, outputFrames, playhead: player.frame }),
    onDrop: (timelineData) => onUpdate({ timelineData }),
  });
  const { timeline } = drag;
  // Looked up in the timeline as dragged, so the times shown in the dock follow the hand.
  const chosen = [...timeline.segments, ...timeline.audioSegments].find(({ id }) => id === chosenId);
  const { openPicker, pickers, isAdding } = useAdding(nodeId);

  // Words can be put in at once, while a medium has to be picked first, so the gap is handed on to
  // the picker.
  function fillGap(gap: TimelineGap, kind: 'text' | MediaKind): void {
    if (kind === 'text') addText(insertDirectorTextSegmentInGap(data, gap.frameStart, gap.frameEnd));
    else openPicker(kind, gap);
  }
  /** Its words come next. */
  function addText(next: typeof data): void {
    // The functions that add text return the whole data and not the new id, so it is found by
    // comparison: a and b before, a, c and b after, gives c. If nothing was added, the choice is
    // cleared.
    const known = new Set(stored.segments.map(({ id }) => id));
    choose(next.timelineData.segments.find(({ id }) => !known.has(id))?.id);
    onUpdate(directorPatch(next));
  }
  // Serves both the button and the key. The choice is dropped along with the segment, so no id is
  // left pointing at nothing.
  function removeChosen(): void {
    if (!chosen) return;
    player.stop();
    choose(undefined);
    const left = { timelineData: removeDirectorSegment(stored, chosen.id) };
    // Other nodes are returned as the same objects and the edges pass through unchanged, so just
    // this node's data differs after the step.
    useCanvasStore.getState().editWithUndo(({ nodes, edges }) => ({
      nodes: mapNodes(nodes, (node) => (node.id === nodeId ? patchData(node, left) : node)),
      edges,
    }));
  }

  const dock = useRef<HTMLElement>(null);
  // With nothing chosen there is no delete handler at all.
  useDockKeys(dock, { onPlay: player.toggle, onDelete: chosen && removeChosen });
  // Escape takes back one thing at a time: a drag under way, then the choice, and then the dock
  // itself.
  useDockEscape(() => {
    if (drag.part) drag.cancel();
    else if (chosen) choose(undefined);
    else onClose();
  });

  // This return stands below the hooks because React needs the same hooks to run in each render.
  // The choice and the player survive the folding.
  if (isFolded) {
    return (
      <section ref={dock} className="director-dock director-dock--folded" aria-label={text('title')}>
        <b className="tl-one-line">{data.label || text('title')}</b>
        <IconButton label={text('expandDock')} onClick={() => setFolded(false)}>
          <ChevronUp size={16} />
        </IconButton>
      </section>
    );
  }
  // The strength field and the prompt are keyed by the chosen id, so another choice mounts new
  // ones and nothing half typed is carried over. During a drag the timeline may be drawn on the
  // drag's own scale, while the transport keeps the stored one.
  return (
    <section ref={dock} className="director-dock" aria-label={text('title')}>
      <div className="director-dock__bar">
        <BarButton Icon={Image} name="addImage" onClick={() => openPicker('image')} />
        <BarButton Icon={Clapperboard} name="addVideo" onClick={() => openPicker('video')} />
        <BarButton Icon={Type} name="addText" onClick={() => addText(appendDirectorTextSegment(data))} />
        <BarButton Icon={AudioLines} name="addAudio" onClick={() => openPicker('audio')} />
        <i className="director-dock__gap" />
        <BarButton Icon={Trash2} name="deleteSegment" disabled={!chosen} onClick={removeChosen} />
        {isAdding && <Spinner label={t('common.loading')} />}
        <IconButton
          className="director-dock__fold"
          label={text('collapseDock')}
          onClick={() => {
            // The folded dock shows neither timeline nor transport, so a film must not go on
            // playing behind it.
            player.stop();
            setFolded(true);
          }}
        >
          <ChevronDown size={16} />
        </IconButton>
      </div>
      <DirectorTimeline
        timeline={timeline}
        visibleFrames={drag.visibleFrames ?? visibleFrames}
        outputFrames={outputFrames}
        frameRate={frameRate}
        chosenId={chosenId}
        player={player}
        view={view}
        drag={drag}
        onChoose={choose}
        onInpaintAudio={(isOn) =>
          onUpdate({ timelineData: setDirectorInpaintAudio(data, isOn).timelineData })
        }
        onFillGap={fillGap}
      />
      <Transport player={player} visibleFrames={visibleFrames} frameRate={frameRate} />
      <div className="director-dock__row">
        <span className="director-dock__times">
          <PlayheadTime player={player} frameRate={frameRate} />
          {timesOf(chosen, frameRate, data).map(([name, seconds]) => (
            <span key={name} data-time={name}>
              {text(name)}: {seconds.toFixed(2)}
            </span>
          ))}
        </span>
        {chosen && (chosen.type === 'image' || chosen.type === 'video') && (
          // biome-ignore lint/a11y/noLabelWithoutControl: the field is in it
          <label className="director-dock__strength" title={text('guideStrength')}>
            <span>{text('guideStrength')}</span>
            <NumberField
              key={chosen.id}
              label={text('guideStrength')}
              value={chosen.guideStrength ?? 1}
              min={0}
              max={1}
              step={0.05}
              onChange={(guideStrength) =>
                onUpdate({
                  timelineData: patchDirectorSegment(data, chosen.id, { guideStrength }).timelineData,
                })
              }
            />
          </label>
        )}
        <TimelineZoom {...view} />
      </div>
      <SegmentPrompt
        key={chosen?.id}
        segment={chosen?.type === 'audio' ? undefined : chosen}
        onChange={(id, prompt) =>
          onUpdate({ timelineData: patchDirectorSegment(data, id, { prompt }).timelineData })
        }
      />
      {pickers}
    </section>
  );
}

interface BarButtonProps {
  Icon: LucideIcon;
  /**
   * The last part of a translation key. The text also becomes the title, which still names the
   * button where the label is hidden.
   */
  name: string;
  disabled?: boolean;
  onClick(): void;
}

/** In a narrow dock only its icon is seen. */
function BarButton({ Icon, name, disabled, onClick }: BarButtonProps) {
  const { t } = useTranslation();
  const text = t(`canvas.ltxDirector.${name}`);
  return (
    <Button tone="quiet" title={text} disabled={disabled} onClick={onClick}>
      <Icon size={16} />
      <span>{text}</span>
    </Button>
  );
}

/** Of the chosen segment, else of the whole film; in seconds. */
function timesOf(
  chosen: DirectorMainSegment | DirectorAudioSegment | undefined,
  frameRate: number,
  film: { start_second: number; duration_seconds: number },
) {
  // At 24 frames a second a segment that starts at 48 and is 72 long gives start 2, end 5 and
  // length 3.
  const start = chosen ? chosen.start / frameRate : film.start_second;
  const length = chosen ? chosen.length / frameRate : film.duration_seconds;
  // The names serve as translation keys and as `data-time`; `as const` keeps them literal and the
  // entries pairs.
  return [
    ['start', start],
    ['end', start + length],
    ['length', length],
  ] as const;
}
