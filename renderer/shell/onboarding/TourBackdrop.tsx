/*
 * Covers the window with one rectangle seen through an SVG mask: white keeps it, and the black
 * rectangles over the spots cut holes. `maskId` must be unique in the page, since the mask is
 * found by it.
 */
import type { TourSpot } from './homeTour';

const CORNER_RADIUS = 10;

/** Dims the window but for the spots. */
export function TourBackdrop({ spots, maskId }: { spots: readonly TourSpot[]; maskId: string }) {
  return (
    <svg className="onboarding-tour-backdrop" aria-hidden>
      <mask id={maskId}>
        <rect width="100%" height="100%" fill="#fff" />
        {spots.map(({ left, top, width, height }) => (
          <rect
            key={`${left} ${top}`}
            x={left}
            y={top}
            width={width}
            height={height}
            rx={CORNER_RADIUS}
            fill="#000"
          />
        ))}
      </mask>
      <rect width="100%" height="100%" mask={`url(#${maskId})`} />
    </svg>
  );
}
