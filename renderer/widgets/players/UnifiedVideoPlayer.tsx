import { Pause, Play, VideoOff } from 'lucide-react';
import { type CSSProperties, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { t } from '../../language';
import { joinClassNames } from '../joinClassNames';
import { useMediaPageUrl } from '../mediaAddress';
import { HeldMedia, heldAddressOf } from '../webMedia';
import { formatMinutesSeconds } from './formatMinutesSeconds';
import { claimPlayback, releasePlayback } from './playbackSlot';
import { usePlayKeys } from './usePlayKeys';
import './UnifiedVideoPlayer.css';

interface UnifiedVideoPlayerProps {
  /** Stored addresses of the project's files too. */
  src: string;
  className?: string;
  poster?: string;
  ariaLabel?: string;
  /** Given, the caller decides whether it plays, and `onPlayingChange` only asks. */
  playing?: boolean;
  defaultPlaying?: boolean;
  onPlayingChange?: (playing: boolean) => void;
  autoPlay?: boolean;
  loop?: boolean;
  muted?: boolean;
  preload?: 'none' | 'metadata' | 'auto';
  /** How long the controls stay after the pointer has left. */
  hideDelayMs?: number;
  /** Nothing can be shown. Without it the player says so itself. */
  onError?: () => void;
  onReady?: () => void;
  /** "controlled": a click on the picture does nothing. */
  interactionMode?: 'default' | 'controlled';
  /** "fill" takes the room it is given, "intrinsic" the video's own proportions. */
  layout?: 'intrinsic' | 'fill';
  /**
   * "below": under the film, always there, and Space and K play and pause. For places that hold one film to judge.
   * The frame then takes the film's own shape, as large as `--film-room`, a height, allows.
   */
  controls?: 'over' | 'below';
  ref?: Ref<HTMLVideoElement>;
}

/** The video player of every window. Starting one pauses the film or sound that played before. */
export function UnifiedVideoPlayer(props: UnifiedVideoPlayerProps) {
  const address = useMediaPageUrl(props.src);
  if (heldAddressOf(address)) return <HeldMedia address={address} caption={props.ariaLabel} fill />;
  return <Player {...props} address={address} />;
}

function Player({
  address,
  className,
  poster,
  ariaLabel,
  autoPlay = false,
  playing,
  defaultPlaying = autoPlay,
  onPlayingChange,
  loop,
  muted,
  preload = 'metadata',
  hideDelayMs = 1200,
  onError,
  onReady,
  interactionMode = 'default',
  layout = 'intrinsic',
  controls = 'over',
  ref,
}: UnifiedVideoPlayerProps & { address: string }) {
  const video = useRef<HTMLVideoElement>(null);
  useImperativeHandle(ref, () => video.current!, []);
  const [ownPlaying, setOwnPlaying] = useState(defaultPlaying);
  const isPlaying = playing ?? ownPlaying;
  const [time, setTime] = useState({ current: 0, total: 0 });
  const overlay = useOverlay(isPlaying, hideDelayMs);

  const latest = useRef(onPlayingChange);
  latest.current = onPlayingChange;
  // One function for the player's whole life: it is what the window's slot knows the player by.
  const change = useRef((next: boolean) => {
    setOwnPlaying(next);
    latest.current?.(next);
  }).current;
  const stop = useRef(() => change(false)).current;
  useEffect(() => () => releasePlayback(stop), [stop]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another source starts anew
  useEffect(() => {
    const element = video.current;
    if (!element) return;
    if (!isPlaying) element.pause();
    // Refused while there is nothing to play, or when it is paused before it could begin.
    else element.play().catch((error) => error.name === 'NotAllowedError' && stop());
  }, [isPlaying, address, stop]);

  function toggle() {
    change(!isPlaying);
  }
  const isBelow = controls === 'below';
  const frame = useRef<HTMLDivElement>(null);
  usePlayKeys(isBelow, frame, toggle);
  const [ratio, setRatio] = useState<number>();
  const played = time.total ? time.current / time.total : 0;
  const [brokenAddress, setBrokenAddress] = useState<string>();
  const fail = onError ?? (() => setBrokenAddress(address));
  if (brokenAddress === address) {
    return (
      <div className={joinClassNames('video-player video-player--broken', className)}>
        <VideoOff size={20} />
        {t('player.noPreview')}
      </div>
    );
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button in the middle does the same for keyboards
    // biome-ignore lint/a11y/useKeyWithClickEvents: see above
    <div
      ref={frame}
      className={joinClassNames(
        'video-player',
        isBelow ? 'video-player--below' : `video-player--${layout}`,
        className,
      )}
      style={ratio ? ({ '--film-ratio': ratio } as CSSProperties) : undefined}
      onPointerEnter={overlay.enter}
      onPointerLeave={overlay.leave}
      onClick={interactionMode === 'default' ? toggle : undefined}
    >
      <video
        ref={video}
        src={address}
        poster={poster}
        aria-label={ariaLabel}
        loop={loop}
        muted={muted}
        preload={preload}
        playsInline
        onPlay={() => {
          claimPlayback(stop);
          if (!isPlaying) change(true);
        }}
        onPause={() => isPlaying && change(false)}
        onEnded={stop}
        onError={fail}
        onCanPlay={onReady}
        onLoadedMetadata={({ currentTarget: { videoWidth, videoHeight } }) => {
          // Of a film in a way of writing that the browser does not know, it plays the sound alone.
          if (!videoWidth) fail();
          else if (isBelow) setRatio(videoWidth / videoHeight);
        }}
        onTimeUpdate={({ currentTarget }) => setTime({ ...time, current: currentTarget.currentTime })}
        onDurationChange={({ currentTarget: { duration, currentTime } }) =>
          setTime({ current: currentTime, total: Number.isFinite(duration) ? duration : 0 })
        }
      />
      <div
        className={isBelow ? 'video-player__controls' : 'video-player__overlay'}
        data-hidden={(!isBelow && !overlay.isVisible) || undefined}
      >
        <button
          type="button"
          className="video-player__toggle"
          aria-label={t(isPlaying ? 'player.pause' : 'player.play')}
          data-playing={isPlaying || undefined}
          onClick={(event) => {
            event.stopPropagation();
            toggle();
          }}
        >
          {isPlaying ? <Pause size={20} fill="currentColor" /> : <Play size={20} fill="currentColor" />}
        </button>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: only keeps clicks on the slider from the player */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: see above */}
        <div className="video-player__bar" onClick={(event) => event.stopPropagation()}>
          <input
            type="range"
            aria-label={t('player.seek')}
            min={0}
            max={1}
            // An arrow key then moves by a hundredth, in a short clip as in a long film.
            step="any"
            value={played}
            style={{ '--played': `${played * 100}%` } as CSSProperties}
            onChange={({ target }) => {
              const current = Number(target.value) * time.total;
              setTime({ ...time, current });
              video.current!.currentTime = current;
            }}
          />
          <span>
            {formatMinutesSeconds(time.current)} / {formatMinutesSeconds(time.total)}
          </span>
        </div>
      </div>
    </div>
  );
}

/** The controls hide some time after the pointer has left a playing video. */
function useOverlay(isPlaying: boolean, hideDelayMs: number) {
  const [isHovered, setHovered] = useState(false);
  const [isElapsed, setElapsed] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);

  function cancel() {
    clearTimeout(timer.current);
    setElapsed(false);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: only the state of the video counts
  useEffect(() => {
    if (!isPlaying) cancel();
    return () => clearTimeout(timer.current);
  }, [isPlaying]);

  return {
    isVisible: !isPlaying || isHovered || !isElapsed,
    enter() {
      setHovered(true);
      cancel();
    },
    leave() {
      setHovered(false);
      if (!isPlaying) return;
      cancel();
      timer.current = setTimeout(() => setElapsed(true), hideDelayMs);
    },
  };
}
