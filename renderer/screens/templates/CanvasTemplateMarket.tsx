/*
 * Shows the published templates as a wall of covers under category tabs, with one more tab for
 * prompt images. The chosen tab drives the loading: a change of category or account asks the
 * template store for a first page, and the wall is drawn from the pages in that store. The search
 * works in the component alone and filters those pages without asking for more. The first answer
 * may also move the user to another tab, unless one was already chosen by hand.
 */
import { LayoutTemplate } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import type { CanvasTemplateSummary } from '../../../common/canvas';
import { useTranslation } from '../../language';
import {
  initialTemplateMarketCategory,
  openPromptGalleryAt,
  PROMPT_IMAGES_CATEGORY,
  useCanvasShareStore,
  useMarketTemplates,
  useProjectStore,
} from '../../stores';
import {
  Button,
  EmptyState,
  Notice,
  PictureWall,
  PublishedMedia,
  SearchField,
  Tabs,
  usePictureShapes,
} from '../../widgets';
import { PromptImagesTab } from './PromptImagesTab';
import { TemplateCard } from './TemplateCard';
import './CanvasTemplateMarket.css';

/**
 * Tab values are strings, so this one stands for no category. Categories from the service use
 * their id as text and are turned back into numbers for listing.
 */
const ALL = 'all';

/** On the home page: films that others have made, with the canvas behind each; and pictures of the prompt gallery. */
export function CanvasTemplateMarket() {
  const { t } = useTranslation();
  const categories = useCanvasShareStore((shares) => shares.categories);
  const [search, setSearch] = useState('');
  // The setter is the one from the hook below, which also notes that the user has chosen.
  const [category, setCategory] = useMarketCategory();
  const isImages = category === PROMPT_IMAGES_CATEGORY;

  const tabs = useMemo(
    () => [
      { value: ALL, label: t('canvasTemplateMarket.allCategories') },
      ...categories.map(({ id, name }) => ({ value: String(id), label: name })),
      { value: PROMPT_IMAGES_CATEGORY, label: t('canvasTemplateMarket.imagesTab') },
    ],
    [categories, t],
  );

  return (
    <section className="canvas-template-market" aria-label={t('canvasTemplateMarket.title')}>
      <header className="home-section__head canvas-template-market__head">
        <h2>{t('canvasTemplateMarket.title')}</h2>
        <Tabs
          value={category}
          onChange={setCategory}
          onAgain={() => listTemplates(category)}
          tabs={tabs}
          label={t('canvasTemplateMarket.title')}
        />
        <SearchField
          label={t(`canvasTemplateMarket.${isImages ? 'searchDisabledHint' : 'searchPlaceholder'}`)}
          value={search}
          onChange={setSearch}
          disabled={isImages}
        />
      </header>
      {isImages ? (
        <PromptImagesTab onItemClick={({ id }) => void openPromptGalleryAt(id)} />
      ) : (
        <Templates term={search.trim().toLowerCase()} />
      )}
    </section>
  );
}

/** Begins the list of a tab with its first page. */
function listTemplates(category: string): void {
  // The images tab has its own content, so the template list is left as it is.
  if (category === PROMPT_IMAGES_CATEGORY) return;
  // "all" becomes undefined and "12" becomes the number 12.
  void useMarketTemplates.getState().list(category === ALL ? undefined : Number(category));
}

/** The open tab. The first one is chosen once, when it is known whether there are templates at all. */
function useMarketCategory(): [string, (category: string) => void] {
  const [category, setCategory] = useState(ALL);
  // A ref, since it is read in an effect and changes nothing on screen.
  const isChosen = useRef(false);
  const accountId = useProjectStore(({ accountUser }) => accountUser?.id);

  // The void keeps the call's result from React, which would take it for a cleanup function.
  useEffect(() => void useCanvasShareStore.getState().listCategories(), []);

  // Covers have addresses only for those who are signed in.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another account sees other addresses
  useEffect(() => listTemplates(category), [category, accountId]);

  // Goes back to false while loading or after an error, so the effects below run again each time
  // an answer arrives and not just the first time.
  const isAnswered = useMarketTemplates(hasAnswer);
  // The service is back: without its categories there would be no tabs until the next start.
  useEffect(() => {
    // Read at that moment and not subscribed to, so a failed category request isn't repeated at
    // once but waits for the next answer of the templates.
    const { categoriesError, listCategories } = useCanvasShareStore.getState();
    if (isAnswered && categoriesError) void listCategories();
  }, [isAnswered]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: looks again after each answer
  useEffect(() => {
    // Read anew, since the listing effect above may have begun another load after this render.
    const list = useMarketTemplates.getState();
    // A failure is said where the templates would be.
    if (isChosen.current || !hasAnswer(list)) return;
    // Set before the tab is changed, so later answers leave the tab alone.
    isChosen.current = true;
    setCategory(initialTemplateMarketCategory(list.total) ?? ALL);
  }, [isAnswered]);

  return [
    category,
    (chosen) => {
      // A press before the first answer counts as the choice, so that answer can't pull the user
      // away from the tab.
      isChosen.current = true;
      setCategory(chosen);
    },
  ];
}

/**
 * Counts pages, not templates: one empty page is an answer saying there are none, while no page at
 * all means nothing has come yet.
 */
const hasAnswer = ({ pages, loading, error }: ReturnType<typeof useMarketTemplates.getState>) =>
  pages.length > 0 && !loading && !error;

function Templates({ term }: { term: string }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const { pages, total, loading, error, askedPage, loadMore, retry } = useMarketTemplates();
  const isSignedIn = useProjectStore(({ accountLoggedIn }) => accountLoggedIn);
  // A cover needs a known shape before it has a place on the wall, so measuring counts as waiting,
  // just like loading.
  const { shapes, isMeasuring } = usePictureShapes(pages, coverOf);
  // Filtered page by page and not flattened, so the wall still gets its pages one by one, even
  // when some are left empty by the search.
  const found = useMemo(() => pages.map((page) => page.filter((item) => fits(item, term))), [pages, term]);
  // Without the search, so that a term that fits nothing isn't taken for an empty list when an
  // error or the load button is placed.
  const loaded = pages.flat();
  // Also true for an empty list, so the skeleton shows during the first load as well as while the
  // first covers are measured.
  const isNothingShown = loaded.every(({ id }) => !shapes.has(id));
  const isWaiting = loading || isMeasuring;
  // Where it happened: over the wall, or at its end.
  const again = <Button onClick={() => void retry()}>{t('common.retry')}</Button>;
  // Used when older templates are still on show: above the wall if the first page failed, below it
  // if a later one did. There it takes the place of the load button. With nothing loaded the empty
  // state tells the error instead.
  const failure = error && loaded.length > 0 && (
    <Notice tone="danger">
      <span>
        {t('canvasTemplateMarket.loadFailed')} ({error})
      </span>
      {again}
    </Notice>
  );

  return (
    <PublishedMedia>
      {askedPage === 0 && failure}
      {!isSignedIn && loaded.length > 0 && (
        <p className="canvas-template-market__sign-in">
          {t('canvasTemplateMarket.signInForCovers')}
          <Button tone="quiet" onClick={() => navigate('/account')}>
            {t('account.signIn')}
          </Button>
        </p>
      )}
      {isWaiting && isNothingShown && <Skeleton />}
      {error && loaded.length === 0 && (
        <div role="alert">
          <EmptyState
            icon={<LayoutTemplate />}
            title={t('canvasTemplateMarket.loadFailed')}
            text={error}
            action={again}
          />
        </div>
      )}
      {!isWaiting && !error && found.every((page) => page.length === 0) && (
        <EmptyState
          icon={<LayoutTemplate />}
          title={t('canvasTemplateMarket.emptyTitle')}
          text={t('canvasTemplateMarket.emptyDesc')}
        />
      )}
      <PictureWall pages={found} shapes={shapes}>
        {(item, width) => (
          <TemplateCard item={item} width={width} onClick={() => navigate(`/canvas-templates/${item.id}`)} />
        )}
      </PictureWall>
      {askedPage > 0 && failure}
      {loaded.length > 0 && loaded.length < total && !term && !(askedPage > 0 && error) && (
        <Button
          size="large"
          className="canvas-template-market__more"
          disabled={isWaiting}
          onClick={() => void loadMore()}
        >
          {t(isWaiting ? 'common.loading' : 'canvasTemplateMarket.loadMore')}
        </Button>
      )}
    </PublishedMedia>
  );
}

/**
 * Stands outside the component so that the hook gets the same function at every render.
 */
const coverOf = ({ coverThumbnailUrl }: CanvasTemplateSummary) => coverThumbnailUrl;

/** Only what has been loaded is searched. */
function fits({ title, categoryName, authorDisplayName }: CanvasTemplateSummary, term: string): boolean {
  // Missing fields are dropped before joining. A title "Rain" in the category "Film" without an
  // author gives "rain film", which is found by "film" and also by "rain film". The term must
  // already be in lower case, as the caller sees to, and an empty one fits everything.
  const words = [title, categoryName, authorDisplayName].filter(Boolean).join(' ');
  return words.toLowerCase().includes(term);
}

function Skeleton() {
  return (
    <div className="canvas-template-market__skeleton" aria-hidden>
      {[0, 1, 2, 3, 4, 5].map((at) => (
        <i key={at} />
      ))}
    </div>
  );
}
