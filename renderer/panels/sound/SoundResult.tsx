import type { ReactNode } from 'react';
import { ResultDownloadButton } from '../../editors';
import { WaveformPlayer } from '../../widgets';
import { Setting, Settings } from '../fields';

interface SoundResultProps {
  url: string;
  /** 0 when it is not known. */
  seconds?: number;
  playbackRate?: number;
  downloadTitle: string;
  /** What is worth knowing about it, by name. */
  facts?: readonly (readonly [name: string, fact: string])[];
  /** Between the sound and its facts. */
  children?: ReactNode;
}

/** A sound that a node has made. */
export function SoundResult({
  url,
  seconds,
  playbackRate,
  downloadTitle,
  facts = [],
  children,
}: SoundResultProps) {
  return (
    <>
      <WaveformPlayer audioUrl={url} duration={seconds} variant="canvas" playbackRate={playbackRate} />
      {children}
      {facts.length > 0 && (
        <Settings>
          {facts.map(([name, fact]) => (
            <Setting key={name} label={name}>
              <span className="tl-figures">{fact}</span>
            </Setting>
          ))}
        </Settings>
      )}
      <div>
        <ResultDownloadButton mediaUrl={url} title={downloadTitle} />
      </div>
    </>
  );
}
