import { useEffect, useState } from 'react';
import type { HomeBanner } from '../../common/home';
import { storeText, useProjectStore } from '../stores';
import { HomeBannerCarousel } from './HomeBannerCarousel';
import { ProjectGrid } from './ProjectGrid';
import { findRoom } from './rooms';
import './HomePage.css';

export function HomePage() {
  const banners = useProjectStore((state) => state.homeBanners);
  const isWaiting = useBannerRoom(banners);
  const [scroller, setScroller] = useState<HTMLDivElement | null>(null);
  const TemplateMarket = findRoom('templateMarket');
  return (
    <div ref={setScroller} className="home-page">
      <div className="home-page__column">
        {isWaiting ? <div className="home-page__banner-room" /> : <HomeBannerCarousel banners={banners} />}
        <ProjectGrid scroller={scroller} />
        {TemplateMarket && <TemplateMarket />}
      </div>
    </div>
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
