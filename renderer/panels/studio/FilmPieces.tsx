import { memo, type PointerEvent, useRef, useState } from 'react';
import type { QuorvelSourceSegment } from '../../../common/canvas';
import { formatSegmentRange, moveSourceSegmentBoundary } from '../../../common/generation';
import { useTranslation } from '../../language';
import { useFilmstrip } from './useFilmstrip';
import './FilmPieces.css';

interface FilmPiecesProps {
  /** Where the page plays the film from. */
  url: string;
  duration: number;
  /** Of the track, in pixels. */
  width: number;
  pieces: readonly QuorvelSourceSegment[];
  labelOf(piece: QuorvelSourceSegment, index: number): string;
  /** Moves the joints; without it they are not there. */
  drag?: ReturnType<typeof useJointDrag>['drag'];
}

/** What lies on the track of a film that is worked on in pieces: its stills, the pieces, and the joints between them. */
export function FilmPieces({ url, duration, width, pieces, labelOf, drag }: FilmPiecesProps) {
  const { t } = useTranslation();
  const filmstrip = useFilmstrip(url, duration, width);
  const share = (seconds: number) => `${(seconds / duration) * 100}%`;
  return (
    <>
      <Stills {...filmstrip} />
      {pieces.map((piece, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: pieces have no other name
          key={index}
          className="film-piece"
          data-off={!piece.enabled || undefined}
          title={formatSegmentRange(piece.start, piece.end)}
          style={{ left: share(piece.start), width: share(piece.end - piece.start) }}
        >
          <span className="tl-one-line">{labelOf(piece, index)}</span>
        </span>
      ))}
      {drag &&
        pieces.slice(1).map(({ start }, index) => (
          <button
            // biome-ignore lint/suspicious/noArrayIndexKey: see above
            key={index}
            type="button"
            className="track-joint"
            aria-label={`${t('canvas.quorvelStudio.sourceTrack.adjustBoundary')} ${index + 1}`}
            style={{ left: share(start) }}
            {...drag(index + 1)}
          />
        ))}
    </>
  );
}

const Stills = memo(({ stills, count }: { stills: readonly string[]; count: number }) => (
  <span className="film-stills">
    {stills.map((still, at) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: they never move
      <img key={at} src={still} alt="" draggable={false} style={{ width: `${100 / count}%` }} />
    ))}
  </span>
));

/** The joints of the pieces under the hand. Its owner hears of it when the hand lets go. */
export function useJointDrag(
  segments: QuorvelSourceSegment[],
  duration: number,
  onDrop: (segments: QuorvelSourceSegment[]) => void,
) {
  const [held, setHeld] = useState<{ index: number; seconds: number }>();
  // The hand may let go before its last move is drawn.
  const latest = useRef(held);
  const hold = (next: typeof held) => {
    latest.current = next;
    setHeld(next);
  };
  const moved = (to: typeof held) =>
    to ? moveSourceSegmentBoundary(segments, to.index, to.seconds) : segments;
  const drag = (index: number) => ({
    onPointerDown(event: PointerEvent<HTMLElement>) {
      event.stopPropagation();
      if (event.button === 0) event.currentTarget.setPointerCapture(event.pointerId);
    },
    onPointerMove({ currentTarget, pointerId, clientX }: PointerEvent<HTMLElement>) {
      if (!currentTarget.hasPointerCapture(pointerId)) return;
      hold({ index, seconds: shareAt(currentTarget.parentElement!, clientX) * duration });
    },
    onPointerUp() {
      if (latest.current) onDrop(moved(latest.current));
      hold(undefined);
    },
    onPointerCancel: () => hold(undefined),
  });
  const shown = moved(held);
  return { shown, drag };
}

export function shareAt(element: HTMLElement, clientX: number): number {
  const { left, width } = element.getBoundingClientRect();
  return Math.min(1, Math.max(0, (clientX - left) / Math.max(1, width)));
}
