/*
 * Draws the cover behind the preview page, as a looping film or a picture, and picks the portrait
 * or landscape layout from the measured shape of the still. Playback is held by the parent: the
 * same player runs muted and inert at first, and gains sound and its own controls once `watching`
 * is true.
 */
import { useEffect, useState } from 'react';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { joinClassNames, measureShape, UnifiedVideoPlayer } from '../../widgets';

interface TemplatePreviewBackgroundProps {
  summary: CanvasTemplateSummary;
  playing: boolean;
  onPlayingChange: (playing: boolean) => void;
  /** With sound, and it answers to presses. */
  watching: boolean;
  /**
   * Called when the film or the picture fails to load, not when a film reaches its end.
   */
  onFilmEnded: () => void;
}

/** The cover of a template fills its page; an upright one stands whole before a blurred one. */
export function TemplatePreviewBackground({
  summary,
  playing,
  onPlayingChange,
  watching,
  onFilmEnded,
}: TemplatePreviewBackgroundProps) {
  const { title, coverUrl, coverThumbnailUrl, coverMediaType } = summary;
  const isFilm = coverMediaType === 'video';
  const isPortrait = useIsPortrait(coverThumbnailUrl);
  return (
    <div
      className={joinClassNames(
        'canvas-template-preview__bg',
        `canvas-template-preview__bg--${isPortrait ? 'portrait' : 'landscape'}`,
      )}
      inert={!watching}
    >
      {isPortrait && (
        <img
          className="canvas-template-preview__backdrop"
          src={isFilm ? coverThumbnailUrl : coverUrl}
          alt=""
        />
      )}
      {coverUrl &&
        (isFilm ? (
          <UnifiedVideoPlayer
            key={summary.id}
            src={coverUrl}
            poster={coverThumbnailUrl}
            ariaLabel={title}
            layout="fill"
            loop
            playing={playing}
            onPlayingChange={onPlayingChange}
            muted={!watching}
            interactionMode={watching ? 'default' : 'controlled'}
            onError={onFilmEnded}
          />
        ) : (
          <img src={coverUrl} alt={title} onError={onFilmEnded} />
        ))}
    </div>
  );
}

/** Lying until its still has been seen. */
function useIsPortrait(url: string): boolean {
  // Holds the address that was found upright, not a flag. If "a" was upright and the address
  // becomes "b", the two no longer match, and the layout is landscape again until "b" has been
  // measured.
  const [portrait, setPortrait] = useState<string>();
  useEffect(() => {
    let isGone = false;
    if (url) {
      void measureShape(url).then((shape) => {
        if (!isGone && (shape === 'portrait' || shape === 'tall')) setPortrait(url);
      });
    }
    // A measurement cannot be called off, so its late answer is dropped. Otherwise an old address
    // could overwrite a newer one already found upright.
    return () => {
      isGone = true;
    };
  }, [url]);
  return url !== '' && portrait === url;
}
