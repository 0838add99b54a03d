/*
 * Shows one sound as a clickable wave with a play button, while the sound itself runs in the
 * window's shared player. The stored `audioUrl` goes to that player and to the download; the page
 * address, which carries the file's version if one is noted, goes to `useWave` for peaks and
 * length. State returns through `usePlayback`, so of several players on screen only those whose
 * sound is held move. A click on the wave becomes a ratio from 0 to 1, which `seek` turns into
 * seconds.
 */
import { AudioLines, Clock, Download, Pause, Play } from 'lucide-react';
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { Button, IconButton } from '../Button';
import { joinClassNames } from '../joinClassNames';
import { useMediaPageUrl } from '../mediaAddress';
import { offerDownload } from '../offerDownload';
import { HeldMedia, heldAddressOf } from '../webMedia';
import { type Playback, sharedAudioPlayer } from './AudioPlayerManager';
import { drawWaveform, LOOKS, type WaveformLook } from './drawWaveform';
import { fetchMediaBytes } from './fetchMediaBytes';
import { formatMinutesSeconds } from './formatMinutesSeconds';
import { readWave } from './readWave';
import { WAVE_LINE_BARS, WaveLine } from './WaveLine';
import { waveformXToRatio } from './waveform';
import './WaveformPlayer.css';

interface WaveformPlayerProps {
  audioUrl: string;
  /** In seconds; measured when it is not known. */
  duration?: number;
  label?: string;
  /** "canvas" is a compact card; "strip" is one line: button, wave and length. */
  variant?: WaveformLook | 'strip';
  playbackRate?: number;
}

const STOPPED: Playback = { isPlaying: false, currentTime: 0 };

/** A sound with its wave: plays, seeks where it is clicked, and stops whatever played before. */
export function WaveformPlayer(props: WaveformPlayerProps) {
  // Decided before `Player` is rendered, so a held address does not start reading the wave.
  const address = useMediaPageUrl(props.audioUrl);
  if (heldAddressOf(address)) return <HeldMedia address={address} caption={props.label} />;
  return <Player {...props} address={address} />;
}

function Player({
  address,
  audioUrl,
  duration = 0,
  label,
  variant = 'default',
  playbackRate = 1,
}: WaveformPlayerProps & { address: string }) {
  const { t } = useTranslation();
  const { isPlaying, currentTime, isCurrent } = usePlayback(audioUrl);
  const isStrip = variant === 'strip';
  const { isLoading, peaks, length } = useWave(address, isStrip ? WAVE_LINE_BARS : LOOKS[variant].bars);
  const total = duration > 0 ? duration : length;
  // A sound that cannot be read has no length.
  const isSilent = !isLoading && length === 0;
  // At 2.5 of 10 seconds this is 0.25; while no length is known it stays 0 instead of dividing by
  // zero.
  const played = total > 0 ? currentTime / total : 0;
  useEffect(() => {
    // The rate belongs to the one shared element, so a player whose sound is not held must not
    // touch it.
    if (isCurrent) sharedAudioPlayer.setPlaybackRate(playbackRate);
  }, [isCurrent, playbackRate]);

  function seek(ratio: number) {
    // The sound has to be held first, or the jump would move whichever sound the shared player
    // holds. Loading stops that one and does not start this one.
    if (!isCurrent) sharedAudioPlayer.load(audioUrl, playbackRate);
    sharedAudioPlayer.seek(ratio * total);
  }

  const isCard = variant === 'canvas';
  const PlayIcon = isLoading ? Clock : isPlaying ? Pause : Play;
  return (
    <div className={joinClassNames('waveform-player', `waveform-player--${variant}`)}>
      {isCard && label && (
        <header className="waveform-player__head">
          <AudioLines size={16} />
          <span className="tl-one-line" title={label}>
            {label}
          </span>
        </header>
      )}
      {isStrip ? (
        <WaveLine peaks={peaks} played={played} onSeek={seek} />
      ) : (
        <WaveSurface peaks={peaks} played={played} look={variant} onSeek={seek} />
      )}
      <div className="waveform-player__foot">
        <IconButton
          label={t(isPlaying ? 'player.pause' : 'player.play')}
          className={joinClassNames(
            'waveform-player__play-btn',
            isPlaying && 'waveform-player__play-btn--visible',
          )}
          disabled={isLoading || isSilent}
          onClick={() => sharedAudioPlayer.toggle(audioUrl, playbackRate)}
        >
          <PlayIcon size={16} />
        </IconButton>
        <span className="waveform-player__time">
          {isSilent
            ? t('player.noPreview')
            : isStrip
              ? formatMinutesSeconds(currentTime || total)
              : `${formatMinutesSeconds(currentTime, isCard)} / ${formatMinutesSeconds(total, isCard)}`}
        </span>
        {variant === 'default' && (
          <Button
            tone="quiet"
            title={t('player.downloadAudio')}
            onClick={() => void download(audioUrl, label)}
          >
            <Download size={16} />
            {t('common.download')}
          </Button>
        )}
      </div>
    </div>
  );
}

/** What the shared player does with this sound; it stands at its start while another one is held. */
function usePlayback(audioUrl: string) {
  const [playback, setPlayback] = useState({ ...STOPPED, isCurrent: false });
  // Subscribing calls the listener at once, so a player mounted in the middle of its sound shows
  // the right place straight away. What `subscribe` returns serves as the effect's cleanup.
  useEffect(
    () =>
      sharedAudioPlayer.subscribe((now) => {
        const isCurrent = sharedAudioPlayer.isCurrentUrl(audioUrl);
        // Another sound's time is none of this player's business: the same state draws nothing anew.
        setPlayback((before) =>
          isCurrent ? { ...now, isCurrent } : before.isCurrent ? { ...STOPPED, isCurrent } : before,
        );
      }),
    [audioUrl],
  );
  return playback;
}

function useWave(audioUrl: string, bars: number) {
  const [wave, setWave] = useState({ isLoading: true, peaks: [] as number[], length: 0 });
  useEffect(() => {
    let isGone = false;
    // The old peaks stay while new ones are read, so the wave does not vanish; the length goes to
    // 0 so that it is not taken for the new sound's.
    setWave((before) => ({ ...before, isLoading: true, length: 0 }));
    readWave(audioUrl, bars)
      .then((decoded) => !isGone && setWave({ isLoading: false, ...decoded }))
      .catch(() => !isGone && setWave({ isLoading: false, peaks: [], length: 0 }));
    // The reading itself goes on, so a late answer for an earlier address or number of bars is
    // dropped.
    return () => {
      isGone = true;
    };
  }, [audioUrl, bars]);
  return wave;
}

interface WaveSurfaceProps {
  peaks: number[];
  /** From 0 to 1. */
  played: number;
  look: WaveformLook;
  onSeek: (ratio: number) => void;
}

function WaveSurface({ peaks, played, look, onSeek }: WaveSurfaceProps) {
  const surface = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const draw = () => drawWaveform(surface.current!, peaks, played, look);
    draw();
    // A canvas keeps its pixels when the theme changes, so it is drawn again whenever `data-theme`
    // changes on the root element.
    const theme = new MutationObserver(draw);
    theme.observe(document.documentElement, { attributeFilter: ['data-theme'] });
    return () => theme.disconnect();
  }, [peaks, played, look]);
  function seek({ clientX, currentTarget }: MouseEvent<HTMLCanvasElement>) {
    const { left, width } = currentTarget.getBoundingClientRect();
    // From pixels on screen to pixels of the canvas: a click at 150 on a canvas 600 wide but shown
    // 300 wide gives 300, a ratio of 0.5 where nothing is centred.
    const x = ((clientX - left) * currentTarget.width) / width;
    const isCentred = look === 'canvas' && peaks.length > 0;
    onSeek(
      isCentred
        ? waveformXToRatio(x, peaks.length, currentTarget.width)
        : Math.min(1, Math.max(0, x / currentTarget.width)),
    );
  }
  const { width, height } = LOOKS[look];
  return (
    <canvas ref={surface} className="waveform-player__wave" width={width} height={height} onClick={seek} />
  );
}

/**
 * Failures end in the console, since the button does not wait for the answer. A missing or empty
 * label gives `audio.mp3`.
 */
async function download(audioUrl: string, label?: string): Promise<void> {
  try {
    offerDownload(await fetchMediaBytes(audioUrl), `${label || 'audio'}.mp3`);
  } catch (error) {
    console.error('[WaveformPlayer] download failed:', error);
  }
}
