/*
 * Walks through HOME_TOUR_CARDS, framing the targets of the current card and placing a panel by
 * them. The buttons change nothing here but the index: useTourSpots measures that card's targets,
 * and the spots then feed the backdrop, the frames and the place of the panel. Resizing and
 * scrolling measure again, so the frames follow the page. The last card calls onDone, skipping
 * calls onSkip. The Radix parts need a dialog root around them.
 */
import { Dialog as Radix } from 'radix-ui';
import { useEffect, useId, useLayoutEffect, useRef, useState } from 'react';
import { useGoHome } from '../../home';
import { useTranslation } from '../../language';
import { Button } from '../../widgets';
import { HOME_TOUR_CARDS, measureTourTarget, placeTourPanel, type TourSpot } from './homeTour';
import { OnboardingHeader, panelProps } from './OnboardingHeader';
import { TourBackdrop } from './TourBackdrop';

/** With projects it is the first of the cards. */
const START_CREATING = '.first-project__create, .project-grid__create';
/** The home page may still be on its way. */
const MOST_FRAMES = 20;
/** The line around a spot stays inside the window where the spot reaches over its edge. */
const EDGE = 2;

interface HomeTourProps {
  onDone: () => void;
  onSkip: () => void;
}

/** Shows the places of the home page one after another. */
export function HomeTour({ onDone, onSkip }: HomeTourProps) {
  const { t } = useTranslation();
  const [index, setIndex] = useState(0);
  const spots = useTourSpots(index);
  const panel = useRef<HTMLDivElement>(null);
  const maskId = useId();
  const goHome = useGoHome();
  const card = HOME_TOUR_CARDS[index];
  const isLast = index === HOME_TOUR_CARDS.length - 1;

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, since an open project hides the home page
  useEffect(goHome, []);

  // Without a dependency list this runs after every render, since another card changes the text
  // and so the size of the panel. Writing the style directly, before the browser paints, moves the
  // panel without a further render or a flash at the old place.
  useLayoutEffect(() => {
    if (!panel.current) return;
    const { offsetWidth: width, offsetHeight: height, style } = panel.current;
    const view = { width: window.innerWidth, height: window.innerHeight };
    const { left, top } = placeTourPanel(spots, { width, height }, view);
    Object.assign(style, { left: `${left}px`, top: `${top}px` });
  });

  // The last card calls onDone and leaves the index alone, so this holds only for an empty list of
  // cards.
  if (!card) return null;
  return (
    <>
      <TourBackdrop spots={spots} maskId={maskId} />
      {spots.map((spot) => (
        <div key={`${spot.left} ${spot.top}`} className="onboarding-tour-spotlight" style={lineOf(spot)} />
      ))}
      <Radix.Content
        ref={panel}
        className="onboarding-tour-panel"
        {...panelProps}
        onCloseAutoFocus={(event) => {
          // Otherwise Radix would move the focus itself afterwards and undo the choice made in
          // beginAtHome.
          event.preventDefault();
          beginAtHome();
        }}
      >
        <OnboardingHeader step={2} onClose={onSkip} />
        <div className="onboarding-tour-card">
          <Radix.Title>{t(card.titleKey)}</Radix.Title>
          <p aria-live="polite">{t(card.descKey)}</p>
          <footer>
            <span className="onboarding-tour-dots" aria-hidden>
              {HOME_TOUR_CARDS.map(({ titleKey }, at) => (
                <i key={titleKey} className={at === index ? 'active' : undefined} />
              ))}
            </span>
            <Button tone="quiet" size="large" onClick={onSkip}>
              {t('onboarding.homeTour.skipTour')}
            </Button>
            <Button
              tone="primary"
              size="large"
              data-first
              onClick={() => (isLast ? onDone() : setIndex(index + 1))}
            >
              {t(isLast ? 'onboarding.done' : 'onboarding.next')}
            </Button>
          </footer>
        </div>
      </Radix.Content>
    </>
  );
}

/** The tour has led down the page, and took the focus along when it went. */
function beginAtHome(): void {
  document.querySelector('.home-page')?.scrollTo({ top: 0 });
  // Focusing would normally scroll the element into view; preventScroll leaves the page at the
  // top, where the line before has sent it.
  document.querySelector<HTMLElement>(START_CREATING)?.focus({ preventScroll: true });
}

/** Where the targets of a card are now. */
function useTourSpots(index: number): TourSpot[] {
  const [spots, setSpots] = useState<TourSpot[]>([]);

  useLayoutEffect(() => {
    const groups = HOME_TOUR_CARDS[index]?.targetGroups ?? [];
    const selectors = groups.flat();
    // A group without a measurement drops out, so there may be fewer spots than groups, or none.
    const measure = () => setSpots(groups.flatMap((group) => measureTourTarget(group) ?? []));
    let frames = 0;
    let frame = 0;

    function waitForTargets() {
      const targets = selectors.map((selector) => document.querySelector(selector));
      measure();
      // Looks again in each new frame while a target is missing, at most 20 times, about a third
      // of a second at 60 frames a second. Every try measures, so targets that are already there
      // are framed meanwhile.
      if (targets.includes(null) && frames < MOST_FRAMES) {
        frames += 1;
        frame = requestAnimationFrame(waitForTargets);
        return;
      }
      // After the last try the tour goes on with whatever targets were found. The smooth scrolling
      // fires scroll events, which measure the spots again on the way.
      targets.find((target) => target !== null)?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
    }

    waitForTargets();
    window.addEventListener('resize', measure);
    // Scroll events of inner elements do not bubble; capturing lets the window hear them too.
    window.addEventListener('scroll', measure, true);
    return () => {
      // A frame still pending for the card before would put its spots over those of the new one.
      cancelAnimationFrame(frame);
      window.removeEventListener('resize', measure);
      window.removeEventListener('scroll', measure, true);
    };
  }, [index]);

  return spots;
}

/**
 * In a window 1000 wide, a spot with left -8 and width 300 gets left 2 and width 290: its right
 * edge stays at 292.
 */
function lineOf(spot: TourSpot): TourSpot {
  const left = Math.max(spot.left, EDGE);
  const top = Math.max(spot.top, EDGE);
  const right = Math.min(spot.left + spot.width, window.innerWidth - EDGE);
  const bottom = Math.min(spot.top + spot.height, window.innerHeight - EDGE);
  return { left, top, width: right - left, height: bottom - top };
}
