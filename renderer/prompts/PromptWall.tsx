/*
 * Shows a list of prompts as a wall of picture cards and asks for further pages while the user
 * scrolls. The list and its loading belong to the caller; this code decides which state to draw:
 * sign-in, failure, nothing found, or the wall. Below the wall stands a notice, a loading sign or
 * a sentinel, and the sentinel calls loadMore when it comes near the visible part.
 */
import { Images } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { PROMPT_GALLERY_SIGN_IN_TEXT, type PromptGalleryItem } from '../../common/prompts';
import { useTranslation } from '../language';
import { type PromptList, useProjectStore } from '../stores';
import {
  Button,
  EmptyState,
  Notice,
  PictureWall,
  PublishedMedia,
  usePictureShapes,
  Waiting,
} from '../widgets';
import { PromptGalleryCard } from './PromptGalleryCard';
import { PromptImagesSignIn } from './PromptImagesSignIn';
import { pictureOfPrompt } from './promptFacts';
import './prompts.css';

/** More is asked for before the end is in sight. */
const AHEAD = '200px';

interface PromptWallProps {
  list: PromptList;
  onItemClick: (item: PromptGalleryItem) => void;
  /** The columns are at least so wide. */
  columnWidth?: number;
  openId?: number;
  /** Prompts can be copied from their cards. */
  canCopy?: boolean;
  /** When there is nothing to show. */
  none: { title: string; text?: string };
}

/** The pictures of prompts; more come when the end is near. Signed out, the way in. */
export function PromptWall({ list, onItemClick, columnWidth = 260, openId, canCopy, none }: PromptWallProps) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const isSignedIn = useProjectStore(({ accountLoggedIn }) => accountLoggedIn);
  const { items, pages, error, hasMore, loading, loadingMore } = list;
  const { shapes, isMeasuring } = usePictureShapes(pages, pictureOfPrompt);

  // The account can seem signed in here while the gallery still answers that it wants a sign-in.
  // That answer is recognised by its exact text, and must be checked before the general failure
  // below, which would offer a useless retry.
  if (!isSignedIn || error === PROMPT_GALLERY_SIGN_IN_TEXT) {
    return <PromptImagesSignIn onSignIn={() => navigate('/account')} />;
  }
  const retry = <Button onClick={list.retry}>{t('common.retry')}</Button>;
  // A failure takes the whole place only while there is nothing else to show. Once items are
  // there, it appears as a notice under them.
  if (items.length === 0 && error) {
    return (
      <div role="alert">
        <EmptyState
          icon={<Images />}
          title={t('canvasTemplateMarket.imagesError')}
          text={error}
          action={retry}
        />
      </div>
    );
  }
  if (items.length === 0 && !loading) return <EmptyState icon={<Images />} {...none} />;

  // Measuring counts as waiting, so no sentinel is mounted and no further page is asked for until
  // the shapes are known.
  const isWaiting = loading || loadingMore || isMeasuring;
  return (
    <PublishedMedia>
      <PictureWall pages={pages} shapes={shapes} minColumnWidth={columnWidth}>
        {(item, width) => (
          <PromptGalleryCard
            item={item}
            width={width}
            isOpen={item.id === openId}
            onClick={onItemClick}
            canCopy={canCopy}
          />
        )}
      </PictureWall>
      {error && (
        <Notice tone="danger">
          <span>
            {t('canvasTemplateMarket.imagesError')} ({error})
          </span>
          {retry}
        </Notice>
      )}
      {isWaiting && <Waiting className="prompt-wall__more">{t('common.loading')}</Waiting>}
      {hasMore && !isWaiting && !error && <Sentinel key={items.length} onReached={list.loadMore} />}
    </PublishedMedia>
  );
}

/** At the end of the list. */
function Sentinel({ onReached }: { onReached: () => void }) {
  const place = useRef<HTMLDivElement>(null);
  // The effect below runs once per mount and would keep the first onReached for good; through this
  // ref it calls the one from the last render.
  const latest = useRef(onReached);
  latest.current = onReached;
  // An observer reports once when it starts and then on changes. A sentinel that stayed in sight
  // after a short page would therefore be silent, so the wall gives it a new key for each number
  // of items, and the new one reports at once.
  useEffect(() => {
    const watch = new IntersectionObserver(
      (entries) => entries.some(({ isIntersecting }) => isIntersecting) && latest.current(),
      // Within the part of the page that scrolls, too.
      { rootMargin: AHEAD, scrollMargin: AHEAD } as IntersectionObserverInit,
    );
    watch.observe(place.current!);
    return () => watch.disconnect();
  }, []);
  return <div ref={place} className="prompt-wall__end" />;
}
