/*
 * Draws the measured waveform of a recording and lets its cues be selected and dragged on it. One
 * effect builds the WaveSurfer and its CueRegions for the current media and wave and publishes
 * both as `view`; a second one then hands them the store's subtitles and selection. A drag goes
 * the other way, into the store's `moveSubtitle`, and the changed list comes back through that
 * second effect. The media element belongs to the player, so waveform, play button and cue
 * playback share one position.
 */
import { Pause, Play, ZoomIn, ZoomOut } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import WaveSurfer from 'wavesurfer.js';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';
import { CueRegions } from './CueRegions';
import { useAsrToolStore, type Wave } from './useAsrToolStore';
import type { CuePlayer } from './useCuePlayer';

/** Pixels a second. At the first one a subtitle is as wide as a word or two, and can be taken hold of. */
const SCALES = [25, 50, 100, 200];
/**
 * An index into SCALES, not pixels: 2 means 100 pixels a second, with one step further in (200)
 * and two out (50, 25).
 */
const FIRST_SCALE = 2;

interface SubtitleWaveformProps {
  wave: Wave;
  player: CuePlayer;
}

/** The sound of the recording with its cues, whose times can be dragged. */
export function SubtitleWaveform({ wave, player }: SubtitleWaveformProps) {
  const { t } = useTranslation();
  const surface = useRef<HTMLDivElement>(null);
  const [scale, setScale] = useState(FIRST_SCALE);
  const [view, setView] = useState<{ surfer: WaveSurfer; regions: CueRegions }>();
  const subtitles = useAsrToolStore((tool) => tool.subtitles);
  const selectedId = useAsrToolStore((tool) => tool.selectedId);
  const { media } = player;

  useEffect(() => {
    const container = surface.current!;
    const surfer = WaveSurfer.create({
      container,
      media,
      // All of the waveform is measured already, and the loudest moment reaches the edge.
      peaks: [wave.peaks],
      duration: wave.duration,
      height: 'auto',
      minPxPerSec: SCALES[FIRST_SCALE],
      barWidth: 2,
      barGap: 1,
      barRadius: 2,
      cursorWidth: 2,
      ...coloursOf(container),
    });
    // The arrow keys scroll it.
    surfer.getWrapper().parentElement!.tabIndex = 0;
    const { moveSubtitle, selectSubtitle } = useAsrToolStore.getState();
    const regions = new CueRegions(surfer, { onMove: moveSubtitle, onSelect: selectSubtitle });
    setView({ surfer, regions });
    // A new surfer starts at the first scale again, so the buttons have to forget the zoom of the
    // one before.
    setScale(FIRST_SCALE);
    const theme = new MutationObserver(() => surfer.setOptions(coloursOf(container)));
    theme.observe(document.documentElement, { attributeFilter: ['data-theme'] });
    const scroll = (event: WheelEvent) => {
      // Wheels with Ctrl or a sideways part keep their usual effect. A plain turn is made a
      // sideways scroll, and `preventDefault` keeps the page from moving too; that works only
      // because the listener is not passive.
      if (event.ctrlKey || event.deltaX) return;
      event.preventDefault();
      surfer.setScroll(surfer.getScroll() + event.deltaY);
    };
    container.addEventListener('wheel', scroll, { passive: false });
    return () => {
      container.removeEventListener('wheel', scroll);
      theme.disconnect();
      surfer.destroy();
      // Otherwise the cue effect and the zoom buttons could still reach the destroyed surfer until
      // the next one is there.
      setView(undefined);
    };
  }, [media, wave]);

  useEffect(() => view?.regions.show(subtitles, selectedId), [view, subtitles, selectedId]);

  function zoom(next: number) {
    setScale(next);
    // The index stays within 0 to 3, since each button is disabled at its end of the list.
    view?.surfer.zoom(SCALES[next]!);
  }

  const playLabel = t(player.isPlaying ? 'subtitles.pause' : 'subtitles.play');
  return (
    <section className="cue-wave" aria-label={t('subtitles.wave')}>
      <div className="cue-wave__tools">
        <IconButton label={playLabel} disabled={player.isBroken} onClick={player.toggle}>
          {player.isPlaying ? <Pause size={16} /> : <Play size={16} />}
        </IconButton>
        <IconButton
          label={t('subtitles.zoomIn')}
          disabled={scale === SCALES.length - 1}
          onClick={() => zoom(scale + 1)}
        >
          <ZoomIn size={16} />
        </IconButton>
        <IconButton label={t('subtitles.zoomOut')} disabled={scale === 0} onClick={() => zoom(scale - 1)}>
          <ZoomOut size={16} />
        </IconButton>
      </div>
      <div ref={surface} className="cue-wave__surface" />
    </section>
  );
}

/** Canvases know no names of colours. */
function coloursOf(element: HTMLElement) {
  const style = getComputedStyle(element);
  const colour = (name: string) => style.getPropertyValue(name).trim();
  return {
    waveColor: colour('--tl-tone-green'),
    progressColor: colour('--tl-tone-green'),
    cursorColor: colour('--tl-danger'),
  };
}
