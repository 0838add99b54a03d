/*
 * Draws the playback controls and the playhead's time. Frame and playing state live in the
 * TimelinePlayer: the components subscribe to it, call its toggle and seek, and are drawn again
 * when it tells its listeners.
 */
import { Pause, Play, SkipBack } from 'lucide-react';
import { useSyncExternalStore } from 'react';
import { useTranslation } from '../../language';
import { IconButton } from '../../widgets';
import { TrackSlider } from '../frame/TrackSlider';
import type { TimelinePlayer } from './TimelinePlayer';

/**
 * The snapshot is a plain number, so a notice that leaves the frame unchanged causes no drawing.
 */
const useFrame = (player: TimelinePlayer) => useSyncExternalStore(player.subscribe, () => player.frame);

export function PlayheadTime({ player, frameRate }: { player: TimelinePlayer; frameRate: number }) {
  // The frame may lie between two whole ones while playing; frame 36 at a rate of 24 reads 1.50s.
  return <b>{(useFrame(player) / frameRate).toFixed(2)}s</b>;
}

interface TransportProps {
  player: TimelinePlayer;
  visibleFrames: number;
  frameRate: number;
}

/** Plays the timeline from anywhere. It is drawn at every frame, the rest of the dock is not. */
export function Transport({ player, visibleFrames, frameRate }: TransportProps) {
  const { t } = useTranslation();
  const isPlaying = useSyncExternalStore(player.subscribe, () => player.isPlaying);
  // Seeking stops a running player first, so restart and scrubbing leave it paused.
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
