/*
 * Shows banners as an endless row of slides with arrows, dots and a timer. One ever-growing or
 * shrinking number, the place, drives all of it: the timer, the arrows and the dots change it, and
 * the slides around it are drawn from it. The banner for a place is found by a remainder, so
 * moving on from the last banner slides forward to the first. Only the current slide can be
 * followed.
 */
import { ChevronLeft, ChevronRight, Pause, Play } from 'lucide-react';
import { type CSSProperties, type SyntheticEvent, useEffect, useId, useState } from 'react';
import { useNavigate } from 'react-router';
import type { HomeBanner } from '../../common/home';
import { useTranslation } from '../language';
import { isGifUrl, useProjectStore } from '../stores';
import { useDocumentHidden, usePrefersReducedMotion } from '../widgets';
import './HomeBannerCarousel.css';

export const BANNER_AUTOPLAY_MS = 5000;

/** How many slides are there on each side of the current one: those that look in, and those that slide away. */
const NEIGHBOURS = 2;

/** The banners of the home page. They turn on their own while nobody looks closely. */
export function HomeBannerCarousel({ banners }: { banners: readonly HomeBanner[] }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const headingId = useId();
  // The row has no ends: places count on and on, and each shows the banner whose turn it is there.
  const [place, setPlace] = useState(0);
  const [isPaused, setIsPaused] = useState(false);
  const [isHovered, setIsHovered] = useState(false);
  // Stays true while the focus moves between controls inside the carousel, since blur checks where
  // the focus goes; it turns false when the focus goes outside or nowhere.
  const [isFocused, setIsFocused] = useState(false);
  const isHidden = useDocumentHidden();
  const prefersStill = usePrefersReducedMotion();
  const count = banners.length;
  // Also decides whether there is a pause button: with one banner, or when less motion is wanted,
  // nothing moves that could be paused.
  const canPlay = count > 1 && !prefersStill;
  // One flag for all reasons, so the timer's effect runs again only when the outcome flips. After
  // a stop a full interval passes before the next turn.
  const isStopped = !canPlay || isPaused || isHovered || isFocused || isHidden;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins with its first banner
  useEffect(() => setPlace(0), [banners]);
  useEffect(() => {
    if (isStopped) return;
    // The update works from the last place, so the timer need not be set anew after each turn.
    const timer = setInterval(() => setPlace((last) => last + 1), BANNER_AUTOPLAY_MS);
    return () => clearInterval(timer);
  }, [isStopped]);

  // Must come after the hooks, which have to run in each render, and before the remainders below,
  // which would be NaN for a count of 0.
  if (count === 0) return null;
  // The remainder keeps the sign of a negative place, hence the second step: for place -1 of 3
  // banners, -1 % 3 is -1, plus 3 is 2, the last banner.
  const bannerAt = (at: number) => ((at % count) + count) % count;
  // The dots move by their distance from this index, not to it: at place 7 of 3 banners it is 1,
  // so the dot with index 2 leads to place 8.
  const current = bannerAt(place);
  const slideLabel = (at: number) => t('homeBanner.slideOf', { current: at + 1, total: count });
  // At place 0 these are -2 to 2. With two banners the same one then appears several times, which
  // is why the slides are keyed by place and not by banner id.
  const places =
    count === 1
      ? [place]
      : Array.from({ length: 2 * NEIGHBOURS + 1 }, (_, index) => place + index - NEIGHBOURS);

  async function follow({ linkTarget }: HomeBanner) {
    const route = await useProjectStore.getState().activateHomeBannerLink(linkTarget);
    // Without a route the page stays as it is.
    if (route) navigate(route);
  }

  return (
    <section
      className="home-banner"
      aria-roledescription="carousel"
      aria-labelledby={headingId}
      onPointerEnter={() => setIsHovered(true)}
      onPointerLeave={() => setIsHovered(false)}
      onFocus={() => setIsFocused(true)}
      onBlur={(event) => setIsFocused(event.currentTarget.contains(event.relatedTarget))}
    >
      <h2 id={headingId} className="tl-visually-hidden">
        {t('homeBanner.carouselLabel')}
      </h2>
      <div className="home-banner__track" style={{ '--place': place } as CSSProperties}>
        {places.map((at) => {
          const banner = banners[bannerAt(at)] as HomeBanner;
          const isCurrent = at === place;
          // Neighbours that look in can be pressed, but they neither follow their link nor take
          // the focus.
          const leadsOn = isCurrent && !!banner.linkTarget;
          const isStill = (prefersStill || isPaused) && isGifUrl(banner.imageUrl);
          // A GIF gives way to its poster while things stand still; without a poster the GIF
          // itself is shown. Hovering does not count as standing still here.
          const picture = (isStill && banner.posterUrl) || banner.imageUrl;
          return (
            <button
              key={at}
              type="button"
              className="home-banner__slide"
              style={{ '--at': at } as CSSProperties}
              aria-label={`${banner.subtitle ?? ''} ${banner.title} · ${slideLabel(bannerAt(at))}`.trim()}
              aria-hidden={!isCurrent}
              tabIndex={leadsOn ? 0 : -1}
              data-link={leadsOn || undefined}
              onClick={() => leadsOn && follow(banner)}
            >
              {picture && <img key={picture} src={picture} alt="" draggable={false} onError={hidePicture} />}
              <span className="home-banner__text">
                {banner.subtitle && <small>{banner.subtitle}</small>}
                <strong>{banner.title}</strong>
              </span>
            </button>
          );
        })}
      </div>
      {count > 1 && (
        <div className="home-banner__controls">
          <button type="button" aria-label={t('homeBanner.prev')} onClick={() => setPlace(place - 1)}>
            <ChevronLeft size={16} />
          </button>
          <div role="tablist" aria-label={t('homeBanner.carouselLabel')}>
            {banners.map(({ id }, at) => (
              <button
                key={id}
                type="button"
                role="tab"
                aria-selected={at === current}
                aria-label={slideLabel(at)}
                onClick={() => setPlace(place + at - current)}
              />
            ))}
          </div>
          <button type="button" aria-label={t('homeBanner.next')} onClick={() => setPlace(place + 1)}>
            <ChevronRight size={16} />
          </button>
          {canPlay && (
            <button
              type="button"
              title={t(isPaused ? 'homeBanner.play' : 'homeBanner.pause')}
              aria-label={t(isPaused ? 'homeBanner.play' : 'homeBanner.pause')}
              aria-pressed={isPaused}
              onClick={() => setIsPaused(!isPaused)}
            >
              {isPaused ? <Play size={14} /> : <Pause size={14} />}
            </button>
          )}
        </div>
      )}
    </section>
  );
}

/** The title stands for itself; the browser's sign of a broken picture helps nobody. */
function hidePicture({ currentTarget }: SyntheticEvent<HTMLElement>): void {
  // The mark stays on this element. The image is keyed by its address, so another address gets a
  // new element that is visible again.
  currentTarget.hidden = true;
}
