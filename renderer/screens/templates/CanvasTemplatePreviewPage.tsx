/*
 * Shows one published template, found by the share id in the route, and switches the page between
 * resting and watching. The hook that loads the template hands over its summary, canvas and error,
 * along with two renewals: one goes to the background for media that fail to load, the other runs
 * before the canvas dialog opens. The watching and playing flags are held here and passed down, so
 * the player, the Space key and the buttons act on the same state. While watching, the footer is
 * inert, and the back button ends the watching instead of leaving the page.
 */
import { ArrowLeft, Heart, Play, Share2, Workflow } from 'lucide-react';
import { type KeyboardEvent, lazy, Suspense, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useNavigate, useParams } from 'react-router';
import type { Canvas, CanvasTemplateSummary } from '../../../common/canvas';
import { hasHostedService } from '../../hasHostedService';
import { useTranslation } from '../../language';
import { useProjectStore } from '../../stores';
import {
  Button,
  Dialog,
  IconButton,
  joinClassNames,
  PAGE_TITLE_ID,
  PublishedMedia,
  Spinner,
  useEscape,
} from '../../widgets';
import { AuthorInitial } from './AuthorInitial';
import { formatTemplateDate } from './formatTemplateDate';
import { TemplatePreviewBackground } from './TemplatePreviewBackground';
import { TemplateStrip } from './TemplateStrip';
import { useTemplate } from './useTemplate';
import './CanvasTemplatePreviewPage.css';

/**
 * `lazy` wants a module with a default export, so the named one is wrapped. The import runs when
 * the component is first rendered, which is when the process dialog has a canvas to show.
 */
const TemplateReadonlyCanvas = lazy(async () => ({
  default: (await import('../../canvas')).TemplateReadonlyCanvas,
}));

/** One template: its film is the page, and behind it stands the canvas on which it was made. */
export function CanvasTemplatePreviewPage() {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { shareId } = useParams();
  // A first load that fails leaves an error and no summary, even if a listed summary was already
  // shown. A renewal that fails changes nothing, so the film and canvas on hand stay.
  const { summary, canvas, error, renewFilm, renewCanvas } = useTemplate(shareId);
  // Films and canvases lie in the storage of accounts.
  const isSignedIn = useProjectStore(({ accountLoggedIn }) => accountLoggedIn);
  const [isWatching, setWatching] = useState(false);
  // True from the start: the film already runs, muted, behind the resting page.
  const [isPlaying, setPlaying] = useState(true);
  const [showsProcess, setShowsProcess] = useState(false);
  const page = useRef<HTMLDivElement>(null);
  const watchButton = useRef<HTMLButtonElement>(null);
  useEscape(stopWatching, isWatching);

  // Playing is set too, since the film may have been paused. The focus goes to the page because
  // the button is about to become inert with its footer, and because `press` only answers keys
  // whose target is the page itself.
  function watch() {
    setWatching(true);
    setPlaying(true);
    page.current?.focus();
  }
  // The renewal is not waited for: it does nothing while the addresses are young enough, and
  // otherwise the dialog opens with the old canvas and receives the new one as a prop.
  function showProcess() {
    renewCanvas();
    setShowsProcess(true);
  }
  // The watch button lies in the footer, which is inert while watching, and an inert element
  // cannot be focused; a normal, batched update would leave it so until after the `focus` call.
  // `isPlaying` is not touched, so a film paused while watching stays paused behind the resting
  // page.
  function stopWatching() {
    // Only then can the button take the focus again.
    flushSync(() => setWatching(false));
    watchButton.current?.focus();
  }
  function press(event: KeyboardEvent) {
    // Key events bubble up from the buttons and the player inside. Space on one of those belongs
    // to it, and handling it here as well would act twice.
    if (event.key !== ' ' || event.target !== page.current || !isWatching) return;
    // Space would otherwise scroll.
    event.preventDefault();
    setPlaying(!isPlaying);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: another template begins as the first one did
  useEffect(() => {
    // The strip only changes the route parameter, so this component can stay mounted with its
    // state. Without the reset, an open process dialog would carry over to the next template.
    setWatching(false);
    setShowsProcess(false);
    setPlaying(true);
  }, [shareId]);

  // The background and the author wait only for a summary, while the footer with its strip also
  // needs a sign-in. Once signed in, the spinner shows until there is either a summary or an
  // error.
  return (
    <>
      <PublishedMedia>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: Space plays, as on the player's own button */}
        <div
          ref={page}
          tabIndex={-1}
          onKeyDown={press}
          className={joinClassNames(
            'canvas-template-preview',
            isWatching && 'canvas-template-preview--watching',
          )}
        >
          {summary && (
            <TemplatePreviewBackground
              summary={summary}
              playing={isPlaying}
              onPlayingChange={setPlaying}
              watching={isWatching}
              onFilmEnded={renewFilm}
            />
          )}
          <header className="canvas-template-preview__header">
            <IconButton
              size="large"
              label={t('common.back')}
              onClick={() => (isWatching ? stopWatching() : navigate('/'))}
            >
              <ArrowLeft size={20} />
            </IconButton>
            {summary && <Author summary={summary} />}
          </header>
          {!hasHostedService() && (
            <p className="canvas-template-preview__status">{t('canvasTemplateMarket.notFound')}</p>
          )}
          {!isSignedIn && hasHostedService() && (
            <p className="canvas-template-preview__status">
              {t('canvasTemplateMarket.signInForCovers')}
              <Button tone="primary" size="large" onClick={() => navigate('/account')}>
                {t('account.signIn')}
              </Button>
            </p>
          )}
          {isSignedIn && error && (
            <p className="canvas-template-preview__status" role="alert">
              {error}
            </p>
          )}
          {isSignedIn && !summary && !error && (
            <p className="canvas-template-preview__status" role="status">
              <Spinner />
              {t('common.loading')}
            </p>
          )}
          {isSignedIn && (
            <footer className="canvas-template-preview__chrome-bottom" inert={isWatching}>
              {summary && (
                <>
                  <Button
                    tone="primary"
                    size="main"
                    // What one comes here for.
                    autoFocus
                    ref={watchButton}
                    onClick={watch}
                  >
                    <Play size={16} />
                    {t('canvasTemplateMarket.watchNow')}
                  </Button>
                  <Button size="main" onClick={showProcess}>
                    <Workflow size={16} />
                    {t('canvasTemplateMarket.viewProcess')}
                  </Button>
                  <IconButton size="main" label={t('canvasTemplateMarket.like')} disabled>
                    <Heart size={16} />
                  </IconButton>
                  <IconButton size="main" label={t('canvasTemplateMarket.share')} disabled>
                    <Share2 size={16} />
                  </IconButton>
                </>
              )}
              <TemplateStrip shareId={shareId} />
            </footer>
          )}
        </div>
      </PublishedMedia>
      {/* Outside: its nodes may name any address of the web. */}
      {showsProcess && <ProcessDialog canvas={canvas} onClose={() => setShowsProcess(false)} />}
    </>
  );
}

function Author({ summary }: { summary: CanvasTemplateSummary }) {
  const { t, language } = useTranslation();
  const { title, submittedAt, authorDisplayName } = summary;
  return (
    <div className="canvas-template-preview__who">
      <AuthorInitial name={authorDisplayName} />
      <h1 id={PAGE_TITLE_ID} className="tl-one-line">
        《{title}》
      </h1>
      <p className="tl-one-line">
        {authorDisplayName || t('canvasTemplateMarket.anonymousAuthor')}
        {submittedAt && (
          <span className="tl-figures">
            {t('canvasTemplateMarket.updatedAt', { time: formatTemplateDate(submittedAt, language) })}
          </span>
        )}
      </p>
    </div>
  );
}

/**
 * There are two waits with the same spinner: `canvas` is undefined until the template's details
 * have arrived, and the fallback covers the time in which the code of the canvas component is
 * loaded.
 */
function ProcessDialog({ canvas, onClose }: { canvas?: Canvas; onClose: () => void }) {
  const { t } = useTranslation();
  return (
    <Dialog
      title={t('canvasTemplateMarket.viewProcess')}
      className="template-process"
      isFlush
      onClose={onClose}
    >
      {canvas ? (
        <Suspense fallback={<Spinner label={t('common.loading')} />}>
          <TemplateReadonlyCanvas canvas={canvas} />
        </Suspense>
      ) : (
        <Spinner label={t('common.loading')} />
      )}
    </Dialog>
  );
}
