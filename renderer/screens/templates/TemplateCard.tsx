/*
 * Draws a template as a card with a still cover and lays a muted, looping film over it while the
 * card is pointed at or focused by keyboard. The player is mounted only for that time, which is
 * why each visit starts from the beginning. Film and still report a failed load through the same
 * renewal in the market store.
 */
import { useState } from 'react';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { useTranslation } from '../../language';
import { useMarketTemplates } from '../../stores';
import { PictureCard, UnifiedVideoPlayer } from '../../widgets';
import { AuthorInitial } from './AuthorInitial';
import { TemplateCover } from './TemplateCover';

interface TemplateCardProps {
  item: CanvasTemplateSummary;
  width: number;
  onClick: () => void;
}

/** A template of the market. Its film plays under the pointer, and begins anew each time. */
export function TemplateCard({ item, width, onClick }: TemplateCardProps) {
  const { t } = useTranslation();
  const [isPointedAt, setPointedAt] = useState(false);
  // Set once the player is ready, not when it is mounted. When false, `data-playing` is left out
  // altogether instead of reading "false".
  const [isPlaying, setPlaying] = useState(false);
  const author = item.authorDisplayName;
  const hasFilm = item.coverMediaType === 'video' && item.coverUrl !== '';
  // `getState` reads the store without subscribing, so the card does not render again with every
  // change in it.
  const renewCover = () => void useMarketTemplates.getState().renewCovers(item.id);

  // Both flags fall together: the player goes with the first, and nothing else would take back the
  // second.
  function leave() {
    setPointedAt(false);
    setPlaying(false);
  }

  return (
    <PictureCard
      className="template-card"
      data-playing={isPlaying || undefined}
      label={item.title}
      onPointerEnter={() => setPointedAt(true)}
      onPointerLeave={leave}
      // Chosen with the keyboard; the focus that comes back from an open template plays nothing.
      onFocus={({ target }) => target.matches(':focus-visible') && setPointedAt(true)}
      onBlur={leave}
      onOpen={() => {
        // Opening does not itself bring a pointer-leave event, so the film is stopped by hand
        // first.
        leave();
        onClick();
      }}
      picture={
        <>
          {hasFilm && isPointedAt && (
            <div className="template-card__film" inert>
              <UnifiedVideoPlayer
                src={item.coverUrl}
                layout="fill"
                interactionMode="controlled"
                playing
                loop
                muted
                onReady={() => setPlaying(true)}
                onError={renewCover}
              />
            </div>
          )}
          <TemplateCover item={item} width={width} onEnded={renewCover} />
        </>
      }
      star={item.isFeatured && t('canvasTemplateMarket.featured')}
      badges={item.isOfficial && <span>{t('canvasTemplateMarket.official')}</span>}
      more={
        <>
          <AuthorInitial name={author} />
          <span className="tl-one-line">{author || t('canvasTemplateMarket.anonymousAuthor')}</span>
        </>
      }
      text={<span className="tl-one-line">{item.title}</span>}
    />
  );
}
