/*
 * Shows the found posts as cards that can be picked, and marks on each what the last download did
 * with it. Posts, selection and job come from the platform's store; `postStates` turns the job
 * into a state per post id, and `toPreview` brings the platform's post into one common shape. The
 * id from `toPreview` ties these together: it looks up selection and state and goes back to the
 * store when a card is pressed. Without posts, placeholders or a hint take the place of the grid.
 */
import { Check, FolderOpen, ImageIcon, Link, TriangleAlert } from 'lucide-react';
import type { SocialPlatform } from '../../../common/collectors';
import { useTranslation } from '../../language';
import { showInFolder } from '../../stores';
import { EmptyState, IconButton, PublishedMedia, Spinner, Thumbnail } from '../../widgets';
import { type PostState, postStates } from './collectProgress';
import { COLLECT_STORES } from './collectStores';
import { explainCollectError } from './explainCollectError';
import { type SocialPreviewItem, toPreview } from './socialPreviews';

/**
 * Asked of `Thumbnail` for each cover, in the wide grid of Bilibili too.
 */
const CARD_WIDTH = 240;

/** The posts that were found, each with its cover and with what became of it. */
export function SocialPreviewGrid({ platform }: { platform: SocialPlatform }) {
  const { t } = useTranslation();
  const { items, selectedIds, status, job, collectErrors, toggleItem } = COLLECT_STORES[platform]();
  // Worked out anew on each render. Posts outside the last job have no entry, and their cards
  // carry no sign.
  const states = job ? postStates(platform, job) : new Map<string, PostState>();

  // `preview` without items means that a search found nothing; any other idle status, an error
  // included, shows the hint for beginning. During a new search the old posts stay, because the
  // store replaces them only once an answer is there.
  if (items.length === 0) {
    if (status === 'collecting') return <PostsToCome isWide={platform === 'bilibili'} />;
    return status === 'preview' ? (
      <EmptyState
        icon={<ImageIcon />}
        title={t('socialCollect.noPreview')}
        text={t('socialCollect.noPreviewText')}
      />
    ) : (
      <EmptyState icon={<Link />} title={t('socialCollect.begin')} text={t('socialCollect.beginText')} />
    );
  }
  return (
    <PublishedMedia>
      {collectErrors && <pre className="collect-errors">{collectErrors}</pre>}
      <div className="post-grid" data-wide={platform === 'bilibili' || undefined}>
        {items.map((post) => {
          // TypeScript cannot link the type of the post to the platform. The cast holds because
          // each platform's store is filled only by its own collector.
          const preview = toPreview[platform](post as never);
          return (
            <PostCard
              key={preview.id}
              post={preview}
              isSelected={selectedIds.has(preview.id)}
              state={states.get(preview.id)}
              onToggle={() => toggleItem(preview.id)}
            />
          );
        })}
      </div>
    </PublishedMedia>
  );
}

/** In the shape of what comes. */
function PostsToCome({ isWide }: { isWide: boolean }) {
  // Hidden from screen readers, as the empty covers say nothing.
  return (
    <div className="post-grid" data-wide={isWide || undefined} aria-hidden>
      {Array.from({ length: 8 }, (_, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <span key={index} className="post-card__cover tl-hollow" />
      ))}
    </div>
  );
}

/**
 * `state` is absent for a post that was not part of the last job.
 */
interface PostCardProps {
  post: SocialPreviewItem;
  isSelected: boolean;
  state?: PostState;
  onToggle: () => void;
}

function PostCard({ post: { title, meta, coverUrl }, isSelected, state, onToggle }: PostCardProps) {
  const { t } = useTranslation();
  // TypeScript narrows `state` through this constant, which is why `state.paths` can be read below
  // without another check.
  const isDone = state?.is === 'done';
  // The button that reveals the file stands outside the selecting one, since HTML allows no button
  // within a button. A post can have several files; the first is the one revealed. `waiting` gets
  // no sign, so a card is marked only once the job has something to tell of it.
  return (
    <article className="post-card" data-state={state?.is}>
      <button type="button" aria-pressed={isSelected} onClick={onToggle}>
        <span className="post-card__cover">
          {coverUrl ? (
            <Thumbnail url={coverUrl} width={CARD_WIDTH}>
              <ImageIcon size={28} />
            </Thumbnail>
          ) : (
            <ImageIcon size={28} />
          )}
          <i className="post-card__tick">{isSelected && <Check size={14} strokeWidth={3} />}</i>
          {state && state.is !== 'waiting' && (
            <span className="post-card__state">
              <StateSign state={state} />
              {t(`socialCollect.states.${state.is}`)}
            </span>
          )}
        </span>
        <b className="tl-one-line">{title}</b>
        {meta && <small className="tl-one-line">{meta}</small>}
      </button>
      {state?.is === 'failed' && <p role="alert">{explainCollectError(state.error)}</p>}
      {isDone && state.paths[0] && (
        <IconButton
          label={t('socialCollect.revealInFinder')}
          onClick={() => void showInFolder({ path: state.paths[0]! })}
        >
          <FolderOpen size={16} />
        </IconButton>
      )}
    </article>
  );
}

/**
 * `waiting` is filtered out by the caller, so the triangle is left for `failed` and `skipped`.
 */
function StateSign({ state }: { state: PostState }) {
  if (state.is === 'working') return <Spinner />;
  if (state.is === 'done') return <Check size={14} />;
  return <TriangleAlert size={14} />;
}
