/*
 * Lays a slider over the picture for each line and reports each move as a new set of lines. It
 * stores no positions: a pointer or key press becomes a percentage, `withLineAt` keeps that
 * between 2 and 98, and the line moves when `lines` comes back from the parent.
 */
import type { KeyboardEvent, PointerEvent } from 'react';
import { useTranslation } from '../../language';
import { type Lines, withLineAt } from './splitLines';

/** A column line is moved sideways, a row line up and down. */
const SIDES = {
  columns: { at: 'left', keys: ['ArrowLeft', 'ArrowRight'], name: 'columnLine', way: 'horizontal' },
  rows: { at: 'top', keys: ['ArrowUp', 'ArrowDown'], name: 'rowLine', way: 'vertical' },
} as const;
type Side = keyof typeof SIDES;
export type SplitLines = Record<Side, Lines>;

/**
 * In percent of the side: on a picture 1000 pixels wide, one press moves a line by 5 of them.
 */
const KEY_STEP = 0.5;

interface SplitGridProps {
  lines: SplitLines;
  onChange: (lines: SplitLines) => void;
}

/** The lines over the picture. Each is dragged, or moved with the arrow keys. */
export function SplitGrid({ lines, onChange }: SplitGridProps) {
  // A line dragged past its neighbour keeps its index, and with it its key, its number and the
  // pointer that holds it. Sorting the list here would break the drag.
  return (['columns', 'rows'] as const).flatMap((side) =>
    lines[side].map((percent, index) => (
      <SplitLine
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other name
        key={side + index}
        side={side}
        number={index + 1}
        percent={percent}
        onMove={(to) => onChange({ ...lines, [side]: withLineAt(lines[side], index, to) })}
      />
    )),
  );
}

interface SplitLineProps {
  side: Side;
  number: number;
  percent: number;
  onMove: (percent: number) => void;
}

function SplitLine({ side, number, percent, onMove }: SplitLineProps) {
  const { t } = useTranslation();
  const { at, keys, name, way } = SIDES[side];

  function drag({ currentTarget: line, pointerId, clientX, clientY }: PointerEvent): void {
    // Moves also arrive while the pointer merely hovers; only one that was pressed on this line
    // has been captured.
    if (!line.hasPointerCapture(pointerId)) return;
    const { left, top, width, height } = line.parentElement!.getBoundingClientRect();
    // With the parent's left edge at 200 and a width of 400, a pointer at 300 gives 0.25, so 25
    // percent.
    const share = side === 'columns' ? (clientX - left) / width : (clientY - top) / height;
    onMove(share * 100);
  }
  function press(event: KeyboardEvent): void {
    // The order in `keys` matters: the first moves towards 0, the second towards 100.
    const direction = (keys as readonly string[]).indexOf(event.key);
    if (direction < 0) return;
    // Comes after the check, so that the page doesn't scroll on these two arrows while Tab and the
    // other keys still work.
    event.preventDefault();
    onMove(percent + (direction === 0 ? -KEY_STEP : KEY_STEP));
  }

  return (
    <div
      role="slider"
      tabIndex={0}
      className={`split-line split-line--${side}`}
      style={{ [at]: `${percent}%` }}
      aria-label={t(`tools.imageSplitter.${name}`, { number })}
      aria-orientation={way}
      aria-valuenow={Math.round(percent)}
      onPointerDown={({ currentTarget, pointerId }) => currentTarget.setPointerCapture(pointerId)}
      onPointerMove={drag}
      onKeyDown={press}
    />
  );
}
