/*
 * Draws one prompt as a card with its picture, title, star, counts and, if wanted, a button that
 * copies its text. The picture and the text are picked by the helpers in promptFacts. A click on
 * the card hands the whole item back to the caller, who decides what opens, while copying is dealt
 * with inside the card.
 */
import { Eye, Heart, Image } from 'lucide-react';
import type { PromptGalleryItem } from '../../common/prompts';
import { useTranslation } from '../language';
import { Button, PictureCard, Thumbnail, useCopied } from '../widgets';
import { pictureOfPrompt, promptTextOf } from './promptFacts';

interface PromptGalleryCardProps {
  item: PromptGalleryItem;
  width: number;
  /** Marks the one whose prompt is shown. */
  isOpen?: boolean;
  onClick: (item: PromptGalleryItem) => void;
  /** Offers to copy the prompt at once. */
  canCopy?: boolean;
}

/** A prompt by the first picture that was made with it. */
export function PromptGalleryCard({ item, width, isOpen, onClick, canCopy }: PromptGalleryCardProps) {
  const { t } = useTranslation();
  // Called whether or not canCopy is set, since a hook must run on every render.
  const { isCopied, copy } = useCopied(promptTextOf(item));
  // Undefined when the prompt has neither thumbnails nor media; the card then shows the bare icon.
  const picture = pictureOfPrompt(item);
  // Used in two places: inside the thumbnail, and alone where there is no picture.
  const icon = (
    <span className="pg-card__icon">
      <Image size={28} />
    </span>
  );
  // A count that is missing or 0 is left out. Comparing with 0 matters, because React would draw a
  // bare 0 as text.
  return (
    <PictureCard
      className="pg-card"
      label={item.title}
      onOpen={() => onClick(item)}
      star={item.featured && t('canvasTemplateMarket.featured')}
      aria-current={isOpen || undefined}
      picture={
        picture ? (
          <Thumbnail url={picture} width={width}>
            {icon}
          </Thumbnail>
        ) : (
          icon
        )
      }
      more={
        <>
          {(item.likes ?? 0) > 0 && (
            <span className="pg-card__count">
              <Heart size={14} />
              {item.likes}
            </span>
          )}
          {(item.resultsCount ?? 0) > 0 && (
            <span className="pg-card__count">
              <Eye size={14} />
              {item.resultsCount}
            </span>
          )}
          {canCopy && (
            <Button className="pg-card__use" data-copied={isCopied || undefined} onClick={() => void copy()}>
              {t(isCopied ? 'common.copied' : 'promptGallery.use')}
            </Button>
          )}
        </>
      }
    />
  );
}
