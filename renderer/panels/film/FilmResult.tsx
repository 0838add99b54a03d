/*
 * Shows a finished film in a player with a download button below it, both fed by the same address.
 */
import type { CSSProperties } from 'react';
import { ResultDownloadButton } from '../../editors';
import { UnifiedVideoPlayer } from '../../widgets';
import { FormLabel } from '../fields';

interface FilmResultProps {
  url: string;
  label: string;
  downloadTitle: string;
}

/** A film that was made, to be seen and kept. */
export function FilmResult({ url, label, downloadTitle }: FilmResultProps) {
  // The cast is needed because CSSProperties does not know custom properties. The player is keyed
  // by address, so another film gets a fresh player.
  return (
    <>
      <section style={{ '--film-room': '50vh' } as CSSProperties}>
        <FormLabel>{label}</FormLabel>
        <UnifiedVideoPlayer key={url} src={url} ariaLabel={label} controls="below" />
      </section>
      <div>
        <ResultDownloadButton mediaUrl={url} title={downloadTitle} />
      </div>
    </>
  );
}
