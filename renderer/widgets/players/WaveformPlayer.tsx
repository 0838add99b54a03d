import { AudioLines, Clock, Download, Pause, Play } from 'lucide-react';
import { type MouseEvent, useEffect, useRef, useState } from 'react';
import { useTranslation } from '../../language';
import { Button, IconButton } from '../Button';
import { joinClassNames } from '../joinClassNames';
import { offerDownload } from '../offerDownload';
import { type Playback, sharedAudioPlayer } from './AudioPlayerManager';
import { drawWaveform, LOOKS, type WaveformLook } from './drawWaveform';
import { fetchMediaBytes } from './fetchMediaBytes';
import { formatMinutesSeconds } from './formatMinutesSeconds';
import { readWave } from './readWave';
import { waveformXToRatio } from './waveform';
import './WaveformPlayer.css';

interface WaveformPlayerProps {
  audioUrl: string;
  /** In seconds; measured when it is not known. */
  duration?: number;
  label?: string;
  /** "canvas" is a compact card; "strip" is one line: button, wave and length. */
  variant?: WaveformLook;
  playbackRate?: number;
}

const STOPPED: Playback = { isPlaying: false, currentTime: 0 };

/** A sound with its wave: plays, seeks where it is clicked, and stops whatever played before. */
export function WaveformPlayer({
  audioUrl,
  duration = 0,
  label,
  variant = 'default',
  playbackRate = 1,
}: WaveformPlayerProps) {
  const { t } = useTranslation();
  const { isPlaying, currentTime, isCurrent } = usePlayback(audioUrl);
  const { isLoading, peaks, length } = useWave(audioUrl, LOOKS[variant].bars);
  const total = duration > 0 ? duration : length;
  const surface = useSurface(peaks, total > 0 ? currentTime / total : 0, variant);
  useEffect(() => {
    if (isCurrent) sharedAudioPlayer.setPlaybackRate(playbackRate);
  }, [isCurrent, playbackRate]);

  function seek({ clientX, currentTarget }: MouseEvent<HTMLCanvasElement>) {
    const { left, width } = currentTarget.getBoundingClientRect();
    const x = ((clientX - left) * currentTarget.width) / width;
    const isCentred = variant === 'canvas' && peaks.length > 0;
    const ratio = isCentred
      ? waveformXToRatio(x, peaks.length, currentTarget.width)
      : Math.min(1, Math.max(0, x / currentTarget.width));
    if (!isCurrent) sharedAudioPlayer.load(audioUrl, playbackRate);
    sharedAudioPlayer.seek(ratio * total);
  }

  const isCard = variant === 'canvas';
  const isStrip = variant === 'strip';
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
      <canvas
        ref={surface}
        className="waveform-player__wave"
        width={LOOKS[variant].width}
        height={LOOKS[variant].height}
        onClick={seek}
      />
      <div className="waveform-player__foot">
        <IconButton
          label={t(isPlaying ? 'player.pause' : 'player.play')}
          className={joinClassNames(
            'waveform-player__play-btn',
            isPlaying && 'waveform-player__play-btn--visible',
          )}
          disabled={isLoading}
          onClick={() => sharedAudioPlayer.toggle(audioUrl, playbackRate)}
        >
          <PlayIcon size={16} />
        </IconButton>
        <span className="waveform-player__time">
          {isStrip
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
    setWave((before) => ({ ...before, isLoading: true, length: 0 }));
    readWave(audioUrl, bars)
      .then((decoded) => !isGone && setWave({ isLoading: false, ...decoded }))
      .catch(() => !isGone && setWave({ isLoading: false, peaks: [], length: 0 }));
    return () => {
      isGone = true;
    };
  }, [audioUrl, bars]);
  return wave;
}

function useSurface(peaks: number[], played: number, look: WaveformLook) {
  const surface = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const draw = () => drawWaveform(surface.current!, peaks, played, look);
    draw();
    const theme = new MutationObserver(draw);
    theme.observe(document.documentElement, { attributeFilter: ['data-theme'] });
    return () => theme.disconnect();
  }, [peaks, played, look]);
  return surface;
}

async function download(audioUrl: string, label?: string): Promise<void> {
  try {
    offerDownload(await fetchMediaBytes(audioUrl), `${label || 'audio'}.mp3`);
  } catch (error) {
    console.error('[WaveformPlayer] download failed:', error);
  }
}
