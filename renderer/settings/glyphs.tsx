/*
 * Turns bits of SVG into icon components through one shared drawing function. Two small factories
 * fix the stroke style of a family and return components without props; icons that depend on a
 * prop or need a fill call the drawing function themselves. The shapes are built once, when the
 * module loads, and reused in each render.
 */
import type { ReactNode, SVGProps } from 'react';

// Small drawings on a grid of 24, in the colour of the text around them.

function draw(size: number, shape: ReactNode, more: SVGProps<SVGSVGElement> = {}) {
  // The extra props are spread last so that they can replace the defaults; the filled triangle
  // depends on this to swap its stroke for a fill.
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: the button around it has the name
    <svg width={size} height={size} viewBox="0 0 24 24" fill="none" stroke="currentColor" {...more}>
      {shape}
    </svg>
  );
}

const CLOCK = (
  <>
    <circle cx="12" cy="12" r="9" />
    <path d="M12 6.5V12l3.6 2.1" />
  </>
);
const CROSS = <path d="M6 6l12 12M18 6L6 18" />;

/**
 * Stroke widths are in grid units and shrink with the icon: 2 units at 14 pixels come to 2 × 14 /
 * 24, about 1.2 pixels.
 */
const account = (shape: ReactNode) => () => draw(14, shape, { strokeWidth: 2, 'aria-hidden': true });

export const AccountRefreshIcon = account(<path d="M20 12a8 8 0 1 1-2.34-5.66L20 8.7M20 3v5.7h-5.7" />);
export const AccountBackIcon = account(<path d="M15 5l-7 7 7 7" />);
export const AccountCheckIcon = account(<path d="M4 12.5l5.5 5.5L20 6.5" />);
export const AccountCrossIcon = account(CROSS);
export const AccountClockIcon = account(CLOCK);
export const AccountSearchIcon = account(
  <>
    <circle cx="10.5" cy="10.5" r="6.5" />
    <path d="M15.5 15.5L21 21" />
  </>,
);

/**
 * Kept apart from the factory because the chevron and the wrench use the same stroke but take
 * props. At 16 pixels, 1.5 units make a line of exactly one pixel.
 */
const MEMORY_STROKE = { strokeWidth: 1.5, strokeLinecap: 'round', strokeLinejoin: 'round' } as const;
const memory = (size: number, shape: ReactNode) => () =>
  draw(size, shape, { ...MEMORY_STROKE, 'aria-hidden': true });

export const DatabaseIcon = memory(
  16,
  <>
    <ellipse cx="12" cy="5.5" rx="8" ry="3" />
    <path d="M4 5.5v13c0 1.7 3.6 3 8 3s8-1.3 8-3v-13M4 12c0 1.7 3.6 3 8 3s8-1.3 8-3" />
  </>,
);
export const UserIcon = memory(
  16,
  <>
    <circle cx="12" cy="8" r="4" />
    <path d="M4 20.5c.6-4 3.9-6 8-6s7.4 2 8 6" />
  </>,
);
export const TableGridIcon = memory(
  14,
  <>
    <rect x="3.5" y="3.5" width="17" height="17" rx="2.5" />
    <path d="M3.5 9.2h17M3.5 14.8h17M9.2 3.5v17M14.8 3.5v17" />
  </>,
);
export const ScheduleClockIcon = memory(14, CLOCK);
export const SyncIcon = memory(
  14,
  <path d="M4 12a8 8 0 0 1 14-5.3L20 9M20 4v5h-5M20 12a8 8 0 0 1-14 5.3L4 15M4 20v-5h5" />,
);
export const FolderOutlineIcon = memory(
  14,
  <path d="M3.5 6.5a1.5 1.5 0 0 1 1.5-1.5h4.3l2.2 2.5H19a1.5 1.5 0 0 1 1.5 1.5v8.5A1.5 1.5 0 0 1 19 19H5a1.5 1.5 0 0 1-1.5-1.5z" />,
);
export const TerminalIcon = memory(14, <path d="M5 7l5 5-5 5M12.5 17.5H19" />);
export const DismissIcon = memory(14, CROSS);
export const RunTriangleIcon = () =>
  draw(14, <path d="M7 4.5l12 7.5-12 7.5z" />, { fill: 'currentColor', stroke: 'none', 'aria-hidden': true });

/** Points right, and down while its section is open. */
export function ExpandChevronIcon({ expanded }: { expanded: boolean }) {
  // The drawing itself points right; a quarter turn clockwise makes it point down. Turning one
  // path, instead of swapping two, is what lets the transition animate it.
  return draw(14, <path d="M9 5l7 7-7 7" />, {
    ...MEMORY_STROKE,
    'aria-hidden': true,
    style: { transform: expanded ? 'rotate(90deg)' : undefined, transition: 'transform 150ms' },
  });
}

/**
 * Hidden from screen readers unless told otherwise. The drawing has no title, so whoever passes
 * false has to supply a name around it.
 */
export function WrenchIcon({ hidden = true }: { hidden?: boolean }) {
  const shape = (
    <path d="M14.8 6.2a4.6 4.6 0 0 1 5.6-1.9l-3 3 .3 2 2 .3 3-3a4.6 4.6 0 0 1-6.2 5.5l-8.3 8.4a2.1 2.1 0 0 1-3-3l8.4-8.3a4.6 4.6 0 0 1 1.2-3z" />
  );
  return draw(12, shape, { ...MEMORY_STROKE, 'aria-hidden': hidden });
}
