/*
 * Draws the daily tokens as an SVG line with grid, weekday labels and a tooltip for the day
 * nearest the pointer. The measured width and the rounded top of the scale feed x and y, and line,
 * dots, labels and tooltip all take their places from these two. Pointer moves run the other way,
 * from a position back to a day's index.
 */
import { curveMonotoneX, line } from 'd3-shape';
import { useState } from 'react';
import type { AccountUsage } from '../../../common/account';
import { useTranslation } from '../../language';
import { useWidth } from '../../widgets';
import { formatAxisTokens, weekdayLabel } from './usageFormats';
import './UsageTrendChart.css';

const HEIGHT = 200;
/**
 * The left side holds the token labels, the bottom the weekdays.
 */
const MARGIN = { top: 12, right: 14, bottom: 22, left: 38 };
/**
 * Counts the steps, so five lines are drawn, zero included.
 */
const GRID_LINES = 4;

type Days = AccountUsage['dailyTrend'];

/** Tokens by day, as wide as the place it stands in. */
export function UsageTrendChart({ days }: { days: Days }) {
  const { language } = useTranslation();
  // Nothing is drawn until a width above 0 has been measured.
  const { width, attach } = useWidth();
  const [pointed, setPointed] = useState<number>();

  const top = roundUp(Math.max(...days.map(({ tokens }) => tokens)));
  // Seven days at a width of 352 stand 50 apart, so index 2 lies at 138.
  const x = (index: number) =>
    MARGIN.left + (index / (days.length - 1)) * (width - MARGIN.left - MARGIN.right);
  // SVG counts downwards: zero tokens lie at 178, the top of the scale at 12.
  const y = (tokens: number) =>
    HEIGHT - MARGIN.bottom - (tokens / top) * (HEIGHT - MARGIN.top - MARGIN.bottom);
  // A monotone curve does not overshoot its points, so it never dips below zero between two days.
  const path = line<Days[number]>()
    .x((_, index) => x(index))
    .y(({ tokens }) => y(tokens))
    .curve(curveMonotoneX)(days);
  // Undefined also when the index lies past the end of a shorter new list; the tooltip is then
  // left out.
  const shown = pointed === undefined ? undefined : days[pointed];

  function point({ clientX, currentTarget }: React.PointerEvent<SVGSVGElement>) {
    // The pointer's place between the first day (0) and the last (1). With seven days 0.4 gives
    // 2.4 and so index 2; over the margins it falls outside 0 to 1 and is clamped to an end.
    const share =
      (clientX - currentTarget.getBoundingClientRect().left - MARGIN.left) / (x(days.length - 1) - x(0));
    setPointed(Math.min(days.length - 1, Math.max(0, Math.round(share * (days.length - 1)))));
  }

  return (
    <div ref={attach} className="usage-trend">
      {width > 0 && (
        // biome-ignore lint/a11y/noSvgWithoutTitle: the card around it has the title
        <svg width={width} height={HEIGHT} onPointerMove={point} onPointerLeave={() => setPointed(undefined)}>
          {Array.from({ length: GRID_LINES + 1 }, (_, step) => (step / GRID_LINES) * top).map((tokens) => (
            <g key={tokens}>
              <line x1={MARGIN.left} x2={width - MARGIN.right} y1={y(tokens)} y2={y(tokens)} />
              <text x={MARGIN.left - 8} y={y(tokens)} dy="0.35em" textAnchor="end">
                {formatAxisTokens(tokens)}
              </text>
            </g>
          ))}
          {days.map(({ date }, index) => (
            <text key={date} x={x(index)} y={HEIGHT - 4} textAnchor="middle">
              {weekdayLabel(date, language)}
            </text>
          ))}
          {path && <path d={path} />}
          {days.map(({ date, tokens }, index) => (
            <circle key={date} cx={x(index)} cy={y(tokens)} r={index === pointed ? 5 : 3} />
          ))}
        </svg>
      )}
      {shown && pointed !== undefined && (
        <div className="tl-tooltip usage-trend__tip" style={{ left: x(pointed), top: y(shown.tokens) }}>
          {shown.date}
          <strong>{shown.tokens.toLocaleString(language)} tokens</strong>
        </div>
      )}
    </div>
  );
}

/** The top of the scale: a number that four equal steps lead to. */
function roundUp(most: number): number {
  // For 12345 the unit is 1000 * 4 = 4000 and the top 16000, with grid lines at each 4000. The
  // factor GRID_LINES keeps every step a whole number.
  const unit = 10 ** Math.max(0, Math.floor(Math.log10(Math.max(most, 1))) - 1) * GRID_LINES;
  // When all days are zero the top is still 4, so y does not divide by zero.
  return Math.max(GRID_LINES, Math.ceil(most / unit) * unit);
}
