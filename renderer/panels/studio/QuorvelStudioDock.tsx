/*
 * Shows the media slots of a studio node and lets the user fill, clear and replace them. The mode
 * decides which slots appear; tiles and pickers send patches through onUpdate, and the new data
 * comes back as props. A source film is probed first, and the result both feeds the track on which
 * it is cut and may set the node's pace, length and frame. The settingsSource field records which
 * film has done that, so that later renders and reopenings leave the user's values alone. The
 * height of the dock is local state and counts only while a film is shown.
 */
import { type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import type { ProjectAsset } from '../../../common/assets';
import type { CanvasNodeData, QuorvelMediaSlot } from '../../../common/canvas';
import { messageOf } from '../../../common/errors';
import {
  clampQuorvelDockHeight,
  compactImageSlots,
  defaultQuorvelStudioData,
  QUORVEL_DOCK_DEFAULT_HEIGHT,
  QUORVEL_DOCK_MIN_HEIGHT,
  QUORVEL_MAX_REFERENCE_IMAGES,
  QUORVEL_STUDIO_MODES,
  quorvelModeRequirements,
  quorvelSettingsFromSource,
} from '../../../common/generation';
import { useTranslation } from '../../language';
import { probeSourceVideo, useLoaded } from '../../stores';
import { Button, joinClassNames, Notice, Select, useToastStore, useWidth } from '../../widgets';
import { Pills, useAssetPicker } from '../fields';
import { useDockEscape } from '../frame/useDockEscape';
import { Waiting } from '../frame/Waiting';
import type { NodeDockProps } from '../panelTypes';
import { QuorvelSourceTrack } from './QuorvelSourceTrack';
import { SlotTile } from './SlotTile';
import './QuorvelStudioDock.css';

/**
 * In pixels, for each press of an arrow key on the upper edge.
 */
const KEY_STEP = 20;
/** Below that the ways to make a film are a list. */
const MODES_WIDTH = 680;

/** What a studio film is made from: the way it is made decides which media it needs. */
export function QuorvelStudioDock({ data, onUpdate, onClose }: NodeDockProps<'quorvelStudio'>) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.quorvelStudio.${key}`);
  const { mode, source, referenceVideo, images } = data;
  // This governs only what is shown: media that the mode does not use stay in the node.
  const { showSource, showReferenceVideo, requiredImageCount } = quorvelModeRequirements(mode);
  const { height, handle } = useDockHeight();
  useDockEscape(onClose);

  // A source slot that holds something other than a video does not count as a film. It is shown as
  // a tile, where it can still be replaced or cleared.
  const film = showSource && source?.kind === 'video' ? source : undefined;
  const probe = useLoaded(film?.assetUrl, async () =>
    film ? probeSourceVideo(film.assetUrl, film.fileName ?? '') : undefined,
  );
  // Undefined while loading and after a failure, so neither the effect below nor the track works
  // with half-known facts.
  const probed = probe.state === 'ready' ? probe.value : undefined;
  // Pace, length and frame follow a film that is new here. Later the user's own stay.
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each film
  useEffect(() => {
    // A film that is already recorded has had its turn, so changes made since then are kept.
    if (!probed || !film || data.settingsSource === film.assetUrl) return;
    // If another value is recorded, the film sets the settings. If none was ever recorded, it does
    // so only while length and pace are still the defaults: a node with length 97 and pace 12
    // keeps both.
    const isToFollow = data.settingsSource !== undefined || hasNewSettings(data);
    // Settings and record go out in one patch. The film is recorded even when it sets nothing, or
    // the question would come up again at the next opening.
    onUpdate({
      ...(isToFollow && quorvelSettingsFromSource(mode, probed)),
      settingsSource: film.assetUrl,
    });
  }, [probed]);

  // Anything that is not a video is stored as an image.
  const slotOf = (assetUrl: string, { name, type }: ProjectAsset): QuorvelMediaSlot => ({
    assetUrl,
    kind: type === 'video' ? 'video' : 'image',
    fileName: name,
  });
  const sources = useAssetPicker('video', (url, asset) => {
    // Clearing the source leaves settingsSource in place. Picking the same film again after that
    // finds it known, and the user's settings survive; a different film may set them anew.
    const isKnown = url === source?.assetUrl || url === data.settingsSource;
    // "" lets it set them, whoever has set them before.
    onUpdate({
      source: slotOf(url, asset),
      sourceSegments: null,
      ...(!isKnown && { settingsSource: '' }),
    });
  });
  // This video has no say in pace, length or frame, so nothing but its slot is written.
  const insertions = useAssetPicker('video', (url, asset) =>
    onUpdate({ referenceVideo: slotOf(url, asset) }),
  );
  // One picker serves all the picture places. The place is noted at the click and read when an
  // asset is chosen; it is never drawn, so a ref is enough.
  const pickedSlot = useRef(0);
  const pictures = useAssetPicker('image', (url, asset) => setImage(pickedSlot.current, slotOf(url, asset)));

  /** Prompts name pictures by their place: the user hears when one has moved. */
  function setImage(at: number, slot: QuorvelMediaSlot | null): void {
    // Makes a copy, so the array in the props stays as it is. The place must exist in the array,
    // as with throws outside its range.
    const wanted = images.with(at, slot);
    const packed = compactImageSlots(wanted);
    onUpdate({ images: packed });
    // Slots are compared by identity, place by place. With a, b, c and the first cleared, b now
    // stands where the gap was, so the user is told; with the last cleared, nothing differs and no
    // toast appears.
    if (packed.some((image, index) => image !== wanted[index])) {
      useToastStore.getState().addToast({ message: text('imagesRepacked'), tone: 'warning' });
    }
  }

  // Looks at the places beyond the limit, not at a count. Modes without pictures give no warning,
  // even if surplus ones are still stored.
  const hasTooMany = requiredImageCount > 0 && images.slice(QUORVEL_MAX_REFERENCE_IMAGES).some(Boolean);
  const needs = text(`modeWire.${mode}`);
  // The width is 0 until it has been measured; until then the pills are shown, as they are in a
  // wide dock.
  const head = useWidth();
  // Shared by the list and the pills, so both offer the same choices and change the mode in the
  // same way.
  const modes = {
    label: text('modeHint'),
    options: QUORVEL_STUDIO_MODES.map((value) => ({ value, label: text(`mode.${value}`) })),
    value: mode,
    // Only the mode is written, so media and pieces are still there when the user switches back.
    onChange: (next: typeof mode) => onUpdate({ mode: next }),
  };
  return (
    <section
      className={joinClassNames('studio-dock', film && 'studio-dock--film')}
      aria-label={text('title')}
      style={film && { height }}
    >
      {film && handle}
      <header ref={head.attach}>
        {head.width > 0 && head.width < MODES_WIDTH ? (
          <span className="tl-bar">
            <Select {...modes} />
            {needs}
          </span>
        ) : (
          <Pills {...modes} aside={needs} />
        )}
      </header>
      <div className="studio-dock__media">
        {film && (
          <div className="studio-dock__source">
            <b className="tl-one-line">{film.fileName || text('sourceSlot')}</b>
            <Button tone="quiet" onClick={sources.openAssetPicker}>
              {text('sourceTrack.changeSource')}
            </Button>
            <Button tone="quiet" onClick={() => onUpdate({ source: null, sourceSegments: null })}>
              {text('clearSlot')}
            </Button>
          </div>
        )}
        {film && probe.state === 'loading' && <Waiting text={text('sourceTrack.loading')} />}
        {film && probe.state === 'failed' && <Notice tone="danger">{messageOf(probe.error)}</Notice>}
        {film && probed && (
          <QuorvelSourceTrack
            key={film.assetUrl}
            assetUrl={film.assetUrl}
            film={probed}
            segments={data.sourceSegments}
            onChange={(sourceSegments) => onUpdate({ sourceSegments })}
          />
        )}
        {hasTooMany && (
          <Notice tone="danger">
            {t('canvas.quorvelStudio.tooManyImages', { max: QUORVEL_MAX_REFERENCE_IMAGES })}
          </Notice>
        )}
        <div className="studio-dock__tiles">
          {showSource && !film && (
            <SlotTile
              label={text('sourceSlot')}
              slot={source}
              onPick={sources.openAssetPicker}
              onClear={() => onUpdate({ source: null, sourceSegments: null })}
            />
          )}
          {requiredImageCount > 0 &&
            images.map(
              (slot, index) =>
                // Older nodes may hold more than can be used: those can be taken out.
                (slot || index < QUORVEL_MAX_REFERENCE_IMAGES) && (
                  <SlotTile
                    // biome-ignore lint/suspicious/noArrayIndexKey: the place is the name
                    key={index}
                    label={t('canvas.quorvelStudio.imageSlot', { index })}
                    slot={slot}
                    onPick={() => {
                      // Must be set before the picker opens, because the chosen asset goes to
                      // whichever place is noted here.
                      pickedSlot.current = index;
                      pictures.openAssetPicker();
                    }}
                    onClear={() => setImage(index, null)}
                  />
                ),
            )}
          {showReferenceVideo && (
            <SlotTile
              label={text('referenceVideoSlot')}
              slot={referenceVideo}
              onPick={insertions.openAssetPicker}
              onClear={() => onUpdate({ referenceVideo: null })}
            />
          )}
        </div>
      </div>
      {sources.assetPicker}
      {insertions.assetPicker}
      {pictures.assetPicker}
    </section>
  );
}

/** Nodes of earlier versions do not tell whether their source has set them. */
function hasNewSettings({ length, fps }: CanvasNodeData['quorvelStudio']): boolean {
  // Length and pace decide alone: a node in which only the width was changed still counts as new.
  const fresh = defaultQuorvelStudioData();
  return length === fresh.length && fps === fresh.fps;
}

/** The upper edge can be dragged. Tiles need no room of their own choice: a dock without a film is as high as they are. */
function useDockHeight() {
  const { t } = useTranslation();
  // Not stored in the node: a dock that is mounted anew starts at the default height.
  const [height, setHeight] = useState(QUORVEL_DOCK_DEFAULT_HEIGHT);
  // Drag and keys both pass through here, so the height stays within the bounds for the window as
  // it is at that moment.
  const resize = (wanted: number) => setHeight(clampQuorvelDockHeight(wanted, window.innerHeight));
  // Where the drag began and how high the dock was then. Each move is reckoned from this start, so
  // being held at a limit does not shift the edge away from the pointer.
  const pressed = useRef({ y: 0, height });
  return {
    height,
    handle: (
      // biome-ignore lint/a11y/useSemanticElements: a line cannot be dragged
      <div
        role="separator"
        tabIndex={0}
        aria-orientation="horizontal"
        aria-label={t('canvas.quorvelStudio.resizeDock')}
        aria-valuemin={QUORVEL_DOCK_MIN_HEIGHT}
        aria-valuenow={height}
        className="studio-dock__edge"
        onPointerDown={({ currentTarget, pointerId, clientY }: PointerEvent<HTMLElement>) => {
          // The edge is thin and the pointer soon leaves it; with the capture the moves keep
          // coming.
          currentTarget.setPointerCapture(pointerId);
          // In a low window it is lower than it was asked to be.
          pressed.current = { y: clientY, height: currentTarget.parentElement!.offsetHeight };
        }}
        onPointerMove={({ currentTarget, pointerId, clientY }: PointerEvent<HTMLElement>) => {
          const { y, height: before } = pressed.current;
          // The dock grows upwards, where clientY gets smaller: pressed at 600 with a height of
          // 300 and moved to 550, it wants 300 + 600 - 550 = 350. Without the capture check,
          // merely passing over the edge would resize it.
          if (currentTarget.hasPointerCapture(pointerId)) resize(before + y - clientY);
        }}
        onKeyDown={({ key }: KeyboardEvent) => {
          // Up makes the dock higher, in line with dragging the edge upwards.
          if (key === 'ArrowUp') resize(height + KEY_STEP);
          if (key === 'ArrowDown') resize(height - KEY_STEP);
        }}
      />
    ),
  };
}
