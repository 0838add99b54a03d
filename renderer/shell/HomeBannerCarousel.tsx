/*
 * Shows the home page's banners as a carousel with arrows, dots and a pause button. One index
 * drives the track, the dots and the labels; a timer, the arrows and the dots all change it.
 * Several conditions are joined into one flag that stops the timer, and the user's own pause is
 * kept apart from the passing ones such as hover. A click on the current slide asks the project
 * store where its link leads.
 */
import { ChevronLeft, ChevronRight, Pause, Play } from 'lucide-react';
import { type CSSProperties, type SyntheticEvent, useEffect, useId, useState } from 'react';
import { useNavigate } from 'react-router';
import type { HomeBanner } from '../../common/home';
import { useTranslation } from '../language';
import { isGifUrl, isRoomClosed, useProjectStore } from '../stores';
import { IconButton, joinClassNames, useDocumentHidden, usePrefersReducedMotion } from '../widgets';
import './HomeBannerCarousel.css';

export const BANNER_AUTOPLAY_MS = 5000;

/** The banners of the home page. They turn on their own while nobody looks closely. */
export function HomeBannerCarousel({ banners }: { banners: readonly HomeBanner[] }) {
  const { t } = useTranslation();
  const navigate = useNavigate();
  const headingId = useId();
  const [index, setIndex] = useState(0);
  const [isPaused, setIsPaused] = useState(false);
  const [isHovered, setIsHovered] = useState(false);
  const [isFocused, setIsFocused] = useState(false);
  const isHidden = useDocumentHidden();
  const prefersStill = usePrefersReducedMotion();
  const count = banners.length;
  // Also decides whether the pause button is drawn: with a single banner, or for users who prefer
  // reduced motion, there is nothing to pause.
  const canPlay = count > 1 && !prefersStill;
  // Hover, focus and a hidden document stop the turning only while they last. `isPaused` holds
  // until the button is pressed again.
  const isStopped = !canPlay || isPaused || isHovered || isFocused || isHidden;

  // biome-ignore lint/correctness/useExhaustiveDependencies: another list begins with its first banner
  useEffect(() => setIndex(0), [banners]);
  // Any stop clears the timer, and going on starts a full interval anew. The updater works from
  // the latest index, so the effect need not run again at each turn. With three banners, index 2
  // is followed by (2 + 1) % 3 = 0.
  useEffect(() => {
    if (isStopped || count === 0) return;
    const timer = setInterval(() => setIndex((last) => (last + 1) % count), BANNER_AUTOPLAY_MS);
    return () => clearInterval(timer);
  }, [isStopped, count]);

  if (count === 0) return null;
  // The index may still belong to an earlier, longer list, as the effect that resets it runs only
  // after the render. Index 4 with three banners shows banner 1 until then.
  const current = index % count;
  // Adding `count` keeps the sum from going negative, where `%` would give a negative result. From
  // the first of four banners, a step back gives (0 - 1 + 4) % 4 = 3, the last.
  const turn = (by: number) => setIndex((current + by + count) % count);
  const slideLabel = (at: number) => t('homeBanner.slideOf', { current: at + 1, total: count });

  async function follow({ linkTarget }: HomeBanner) {
    // Without a route the page stays where it is.
    const route = await useProjectStore.getState().activateHomeBannerLink(linkTarget);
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
      <div className="home-banner__track" style={{ '--index': current } as CSSProperties}>
        {banners.map((banner, at) => {
          const isCurrent = at === current;
          // Only the slide in view can be followed, and only if it has a target whose room is
          // open. The same flag sets the tab order, so the keyboard does not stop at slides that
          // lead nowhere or are out of view.
          const leadsOn = isCurrent && !!banner.linkTarget && !isRoomClosed(banner.linkTarget);
          // Stopping the timer does not stop an animated GIF, so its poster takes its place.
          // Without a poster the GIF itself stays. Hover and focus do not count here, or the
          // picture would change under the pointer.
          const isStill = (prefersStill || isPaused) && isGifUrl(banner.imageUrl);
          const picture = (isStill && banner.posterUrl) || banner.imageUrl;
          return (
            <button
              key={banner.id}
              type="button"
              className={joinClassNames('home-banner__slide', isCurrent && 'home-banner__slide--current')}
              aria-label={slideLabel(at)}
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
          <IconButton label={t('homeBanner.prev')} onClick={() => turn(-1)}>
            <ChevronLeft size={16} />
          </IconButton>
          <div role="tablist" aria-label={t('homeBanner.carouselLabel')} className="home-banner__dots">
            {banners.map(({ id }, at) => (
              <button
                key={id}
                type="button"
                role="tab"
                aria-selected={at === current}
                aria-label={slideLabel(at)}
                onClick={() => setIndex(at)}
              />
            ))}
          </div>
          {canPlay && (
            <IconButton
              label={t(isPaused ? 'homeBanner.play' : 'homeBanner.pause')}
              aria-pressed={isPaused}
              onClick={() => setIsPaused(!isPaused)}
            >
              {isPaused ? <Play size={13} /> : <Pause size={13} />}
            </IconButton>
          )}
          <IconButton label={t('homeBanner.next')} onClick={() => turn(1)}>
            <ChevronRight size={16} />
          </IconButton>
        </div>
      )}
    </section>
  );
}

/** The title stands for itself; the browser's sign of a broken picture helps nobody. */
function hidePicture({ currentTarget }: SyntheticEvent<HTMLElement>): void {
  // Set on the element itself and not in state. The image is keyed by its address, so another
  // picture gets a new element that is visible again.
  currentTarget.hidden = true;
}
