/*
 * Shows one prompt with its pictures, and copies its text. The tab decides which language is read,
 * and the same text goes to the clipboard, so what is copied is what is seen. Picture and tab are
 * local state that starts from the prompt given at mount; the gallery keys this component by
 * prompt id, so another prompt starts with fresh choices.
 */
import { Check, Copy, X } from 'lucide-react';
import { useState } from 'react';
import type { PromptGalleryItem } from '../../../common/prompts';
import { useTranslation } from '../../language';
import { Button, IconButton, PublishedMedia, Tabs, Thumbnail, useCopied, useEscape } from '../../widgets';

interface PromptDetailProps {
  prompt: PromptGalleryItem;
  onClose: () => void;
}

/** The chosen prompt in each language it has, with all its pictures. */
export function PromptDetail({ prompt, onClose }: PromptDetailProps) {
  const { t } = useTranslation();
  const { title, description, content, translatedContent, media, mediaThumbnails, author, sourceLink } =
    prompt;
  // Starts with the translation where there is one. Without it the tabs are left out and the
  // original is the sole text.
  const [shown, setShown] = useState<'original' | 'translation'>(
    translatedContent ? 'translation' : 'original',
  );
  const text = shown === 'translation' ? translatedContent : content;
  const { isCopied, copy } = useCopied(text);
  // The thumbnails stand in when there are no full pictures. If both lists are empty, `large` is
  // undefined and no picture is drawn.
  const pictures = media.length > 0 ? media : mediaThumbnails;
  const [large, setLarge] = useState(pictures[0]);
  useEscape(onClose);

  // Small pictures are paired with `mediaThumbnails` by position, and a picture without a partner
  // is used itself: with three pictures and two thumbnails, the third button draws the full one.
  // The source becomes a link just when it begins with `http:` or `https:`, in either case of
  // letters; other text there is not shown.
  return (
    <aside className="prompt-detail" aria-label={title}>
      <header>
        <h3>{title}</h3>
        <IconButton label={t('common.close')} onClick={onClose}>
          <X size={16} />
        </IconButton>
      </header>
      <div className="prompt-detail__body">
        <PublishedMedia>
          {large && (
            <div className="prompt-detail__picture">
              <Thumbnail url={large} width={360} alt={title} whole />
            </div>
          )}
          {pictures.length > 1 && (
            <div className="prompt-detail__pictures">
              {pictures.map((picture, at) => (
                <button
                  key={picture}
                  type="button"
                  aria-label={`${title} ${at + 1}`}
                  aria-current={picture === large || undefined}
                  onClick={() => setLarge(picture)}
                >
                  <Thumbnail url={mediaThumbnails[at] ?? picture} width={64} />
                </button>
              ))}
            </div>
          )}
        </PublishedMedia>
        {description && <p className="prompt-detail__about">{description}</p>}
        {translatedContent && (
          <Tabs
            label={title}
            value={shown}
            onChange={setShown}
            tabs={[
              { value: 'translation', label: t('promptGallery.translation') },
              { value: 'original', label: t('promptGallery.original') },
            ]}
          />
        )}
        <p className="prompt-detail__text">{text}</p>
        <p className="prompt-detail__source">
          {author.name && t('canvasTemplateMarket.author', { name: author.name })}
          {/^https?:/i.test(sourceLink) && (
            <a href={sourceLink} target="_blank" rel="noreferrer">
              {t('promptGallery.source')}
            </a>
          )}
        </p>
      </div>
      <footer>
        <Button tone="primary" size="main" onClick={() => void copy()}>
          {isCopied ? <Check size={16} /> : <Copy size={16} />}
          {t(isCopied ? 'common.copied' : 'promptGallery.use')}
        </Button>
      </footer>
    </aside>
  );
}
