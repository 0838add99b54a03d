/*
 * Shows the chosen film in a player, or else the chosen picture, and nothing while neither has a
 * url.
 */
import type { CSSProperties } from 'react';
import { UnifiedVideoPlayer } from '../../widgets';
import type { FilePicker } from './usePickedFile';

interface SourcePreviewProps {
  inputs: readonly { kind: 'film' | 'picture' | 'sound'; label: string; picker: FilePicker<unknown> }[];
  hasMore: boolean;
}

/** Until there is a result, the film that went in stands in its place, or else the picture. */
export function SourcePreview({ inputs, hasMore }: SourcePreviewProps) {
  // The order of this list decides, not that of `inputs`: a film wins even if the picture comes
  // first. A sound is never shown.
  const source = (['film', 'picture'] as const)
    .map((kind) => inputs.find((input) => input.kind === kind && input.picker.file?.url))
    .find(Boolean);
  const url = source?.picker.file?.url;
  if (!source || !url) return null;
  const style = { '--film-room': hasMore ? '42vh' : 'calc(100vh - 130px)' } as CSSProperties;
  // With the url as its key, the player is mounted afresh for another film and keeps no state of
  // the last.
  return (
    <div className="tool-film" style={style}>
      {source.kind === 'film' ? (
        <UnifiedVideoPlayer key={url} src={url} ariaLabel={source.label} controls="below" />
      ) : (
        <img src={url} alt={source.label} draggable={false} />
      )}
    </div>
  );
}
