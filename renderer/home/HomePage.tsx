import { TriangleAlert } from 'lucide-react';
import { type ComponentType, Suspense, useEffect, useState } from 'react';
import type { HomeBanner } from '../../common/home';
import { useTranslation } from '../language';
import { storeText, useProjectStore } from '../stores';
import { Button, EmptyState, joinClassNames } from '../widgets';
import { FirstProject } from './FirstProject';
import { HomeBannerCarousel } from './HomeBannerCarousel';
import { ProjectGrid } from './ProjectGrid';
import './HomePage.css';

/** The start of the studio: what the user made, and the way to make more. `TemplateMarket` follows, where there is one. */
export function HomePage({ TemplateMarket }: { TemplateMarket?: ComponentType }) {
  const banners = useProjectStore((state) => state.homeBanners);
  const isWaiting = useBannerRoom(banners);
  const isEmpty = useProjectStore(({ projectList }) => projectList.length === 0);
  // Before the main process has answered nobody knows whether there are any.
  const isKnown = useProjectStore((state) => !state.isListAwaited);
  const failure = useProjectStore((state) => state.listFailure);
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  return (
    <div ref={setScroller} className="home-page">
      <div className={joinClassNames('home-page__column', isEmpty && 'home-page__column--empty')}>
        {isWaiting ? <div className="home-page__banner-room" /> : <HomeBannerCarousel banners={banners} />}
        {isEmpty ? (
          isKnown && (failure ? <UnknownProjects reason={failure} /> : <FirstProject />)
        ) : (
          <ProjectGrid scroller={scroller} isLast={!TemplateMarket} />
        )}
        <Suspense>{TemplateMarket && <TemplateMarket />}</Suspense>
      </div>
    </div>
  );
}

/** Whoever has projects must not take them for lost. */
function UnknownProjects({ reason }: { reason: string }) {
  const { t } = useTranslation();
  // Its failure shows here.
  const retry = () => void useProjectStore.getState().loadProjects().catch(console.error);
  return (
    <section className="first-project">
      <EmptyState
        icon={<TriangleAlert />}
        title={t('projects.listFailed')}
        text={reason}
        action={<Button onClick={retry}>{t('common.retry')}</Button>}
      />
    </section>
  );
}

const HAD_BANNERS_KEY = 'homeBannersShown';

/**
 * Whether to keep room for banners that are still on their way, so that they do not push the projects down.
 * Only where there were some the last time.
 */
function useBannerRoom(banners: readonly HomeBanner[]): boolean {
  const isLoaded = banners !== useProjectStore.getInitialState().homeBanners;
  useEffect(() => {
    if (isLoaded) storeText(HAD_BANNERS_KEY, String(banners.length > 0));
  }, [isLoaded, banners]);
  return !isLoaded && localStorage.getItem(HAD_BANNERS_KEY) === 'true';
}
