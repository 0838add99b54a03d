import {
  AudioLines,
  ChevronDown,
  ChevronUp,
  Clapperboard,
  Image,
  type LucideIcon,
  Maximize,
  Minus,
  Pause,
  Play,
  Plus,
  SkipBack,
  Trash2,
  Type,
} from 'lucide-react';
import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import {
  appendDirectorTextSegment,
  containsPipe,
  type DirectorAudioSegment,
  type DirectorMainSegment,
  insertDirectorTextSegmentInGap,
  patchDirectorSegment,
  removeDirectorSegment,
  setDirectorInpaintAudio,
  type TimelineGap,
  timelineVisibleFrames,
} from '../../../common/generation';
import { useTranslation } from '../../language';
import { Button, IconButton, Spinner, TextArea, useEscape } from '../../widgets';
import { FormLabel, NumberField, useAssetPicker, usePrompt } from '../fields';
import { TrackSlider } from '../frame/TrackSlider';
import { useDockKeys } from '../frame/useDockKeys';
import type { NodeDockProps } from '../panelTypes';
import { addAsset, directorPatch } from './addAsset';
import { DirectorTimeline, type MediaKind } from './DirectorTimeline';
import { TimelinePlayer } from './TimelinePlayer';
import { DIRECTOR_ZOOM } from './timelineScale';
import { useSegmentDrag } from './useSegmentDrag';
import { useTimelineView } from './useTimelineView';
import { useWaves } from './useWaves';
import './LtxDirectorDock.css';

/** The timeline of a film: what is seen and heard when, and what each part of it should show. */
export function LtxDirectorDock({ nodeId, data, onUpdate, onClose }: NodeDockProps<'ltxDirector'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { timelineData: stored, duration_frames: outputFrames } = data;
  const frameRate = Math.max(1, data.frame_rate);
  const visibleFrames = timelineVisibleFrames(stored, outputFrames);

  const [isFolded, setFolded] = useState(false);
  const [chosenId, choose] = useState<string>();
  const [player] = useState(() => new TimelinePlayer());
  useEffect(() => player.show({ timeline: stored, frameRate, visibleFrames }));
  useEffect(() => () => player.close(), [player]);
  useWaves(nodeId, stored.audioSegments);

  const view = useTimelineView(visibleFrames / frameRate);
  const drag = useSegmentDrag({
    timeline: stored,
    surroundings: () => ({ frameRate, visibleFrames, outputFrames, playhead: player.frame }),
    onDrop: (timelineData) => onUpdate({ timelineData }),
  });
  const { timeline } = drag;
  const chosen = [...timeline.segments, ...timeline.audioSegments].find(({ id }) => id === chosenId);
  const { openPicker, pickers, isAdding } = useAdding(nodeId);

  function fillGap(gap: TimelineGap, kind: 'text' | MediaKind): void {
    if (kind === 'text') {
      onUpdate(directorPatch(insertDirectorTextSegmentInGap(data, gap.frameStart, gap.frameEnd)));
    } else openPicker(kind, gap);
  }
  function removeChosen(): void {
    if (!chosen) return;
    player.stop();
    choose(undefined);
    onUpdate({ timelineData: removeDirectorSegment(stored, chosen.id) });
  }

  const dock = useRef<HTMLElement>(null);
  useDockKeys(dock, { onPlay: player.toggle, onDelete: chosen && removeChosen });
  useEscape(() => {
    if (drag.part) drag.cancel();
    else if (chosen) choose(undefined);
    else onClose();
  });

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
  return (
    <section ref={dock} className="director-dock" aria-label={text('title')}>
      <div className="director-dock__bar">
        <BarButton Icon={Image} name="addImage" onClick={() => openPicker('image')} />
        <BarButton Icon={Clapperboard} name="addVideo" onClick={() => openPicker('video')} />
        <BarButton
          Icon={Type}
          name="addText"
          onClick={() => onUpdate(directorPatch(appendDirectorTextSegment(data)))}
        />
        <BarButton Icon={AudioLines} name="addAudio" onClick={() => openPicker('audio')} />
        <i className="director-dock__gap" />
        <BarButton Icon={Trash2} name="deleteSegment" disabled={!chosen} onClick={removeChosen} />
        {isAdding && <Spinner label={t('common.loading')} />}
        <IconButton
          className="director-dock__fold"
          label={text('collapseDock')}
          onClick={() => {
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
        <Zoom {...view} />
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

/** Files of the project for the timeline. Each lands in the node, and the gap, that it was chosen for. */
function useAdding(nodeId: string) {
  const gap = useRef<TimelineGap>(undefined);
  const [adding, setAdding] = useState(0);
  async function add(url: string, asset: ProjectAsset): Promise<void> {
    setAdding((count) => count + 1);
    await addAsset(nodeId, url, asset, gap.current).finally(() => setAdding((count) => count - 1));
  }
  const kinds = {
    image: useAssetPicker('image', add),
    video: useAssetPicker('video', add),
    audio: useAssetPicker('audio', add),
  };
  return {
    isAdding: adding > 0,
    openPicker(kind: MediaKind, into?: TimelineGap): void {
      gap.current = into;
      kinds[kind].openAssetPicker();
    },
    pickers: (
      <>
        {kinds.image.assetPicker}
        {kinds.video.assetPicker}
        {kinds.audio.assetPicker}
      </>
    ),
  };
}

/** Of the chosen segment, else of the whole film; in seconds. */
function timesOf(
  chosen: DirectorMainSegment | DirectorAudioSegment | undefined,
  frameRate: number,
  film: { start_second: number; duration_seconds: number },
) {
  const start = chosen ? chosen.start / frameRate : film.start_second;
  const length = chosen ? chosen.length / frameRate : film.duration_seconds;
  return [
    ['start', start],
    ['end', start + length],
    ['length', length],
  ] as const;
}

const useFrame = (player: TimelinePlayer) => useSyncExternalStore(player.subscribe, () => player.frame);

function PlayheadTime({ player, frameRate }: { player: TimelinePlayer; frameRate: number }) {
  return <b>{(useFrame(player) / frameRate).toFixed(2)}s</b>;
}

interface TransportProps {
  player: TimelinePlayer;
  visibleFrames: number;
  frameRate: number;
}

function Transport({ player, visibleFrames, frameRate }: TransportProps) {
  const { t } = useTranslation();
  const isPlaying = useSyncExternalStore(player.subscribe, () => player.isPlaying);
  const frame = useFrame(player);
  return (
    <div className="director-dock__row">
      <IconButton label={t(`canvas.ltxDirector.${isPlaying ? 'pause' : 'play'}`)} onClick={player.toggle}>
        {isPlaying ? <Pause size={16} /> : <Play size={16} />}
      </IconButton>
      <IconButton label={t('canvas.ltxDirector.restart')} onClick={() => player.seek(0)}>
        <SkipBack size={16} />
      </IconButton>
      <TrackSlider
        className="director-dock__scrub"
        label={t('canvas.ltxDirector.playhead')}
        text={`${(frame / frameRate).toFixed(2)}s`}
        value={frame}
        max={visibleFrames}
        onChange={(wanted) => player.seek(wanted)}
      />
    </div>
  );
}

function Zoom({ zoom, maxZoom, zoomTo, fit }: ReturnType<typeof useTimelineView>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { min, step } = DIRECTOR_ZOOM;
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset brings a frame and a legend
    <span className="director-dock__zoom" role="group" aria-label={text('zoom')}>
      <IconButton label={text('zoomOut')} disabled={zoom <= min} onClick={() => zoomTo(zoom - step)}>
        <Minus size={16} />
      </IconButton>
      <TrackSlider
        label={text('zoom')}
        value={zoom}
        min={min}
        max={maxZoom}
        step={step}
        onChange={(wanted) => zoomTo(wanted)}
      />
      <IconButton label={text('zoomIn')} disabled={zoom >= maxZoom} onClick={() => zoomTo(zoom + step)}>
        <Plus size={16} />
      </IconButton>
      <IconButton label={text('zoomFit')} onClick={fit}>
        <Maximize size={16} />
      </IconButton>
    </span>
  );
}

interface SegmentPromptProps {
  /** None where a sound is chosen, or nothing. */
  segment: DirectorMainSegment | undefined;
  onChange(segmentId: string, prompt: string): void;
}

function SegmentPrompt({ segment, onChange }: SegmentPromptProps) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.ltxDirector.${key}`);
  const { typed, change, sign } = usePrompt(
    segment?.prompt ?? '',
    (prompt) => segment && onChange(segment.id, prompt),
  );
  const hasPipe = containsPipe(typed);
  return (
    <div className="director-dock__prompt">
      <FormLabel sign={sign}>{text('segmentPrompt')}</FormLabel>
      <TextArea
        rows={3}
        aria-label={text('segmentPrompt')}
        aria-invalid={hasPipe || undefined}
        disabled={!segment}
        value={typed}
        placeholder={text(segment ? 'segmentPromptPlaceholder' : 'selectSegmentHint')}
        onChange={({ target }) => change(target.value)}
      />
      {hasPipe && <p role="alert">{text('promptContainsPipe')}</p>}
    </div>
  );
}
