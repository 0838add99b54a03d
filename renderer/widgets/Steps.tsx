import { ChevronLeft, ChevronRight } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { IconButton } from './Button';
import { isEditableTarget } from './isEditableTarget';
import { isOnTop } from './isOnTop';
import './Steps.css';

interface StepsProps {
  /** Of the one that is shown, from 0; -1 when it is none of them. */
  position: number;
  count: number;
  onStep: (position: number) => void;
  previousLabel: string;
  nextLabel: string;
}

/** From one large view to the next, by buttons and by the arrow keys, unless those move something else. */
export function Steps({ position, count, onStep, previousLabel, nextLabel }: StepsProps) {
  const isFirst = position <= 0;
  const isLast = position === -1 || position >= count - 1;
  const frame = useRef<HTMLDivElement>(null);

  const press = useRef<(event: KeyboardEvent) => void>(undefined);
  press.current = (event) => {
    const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
    if (event.defaultPrevented || ctrlKey || metaKey || altKey || shiftKey) return;
    // The track of a player is such a field, too.
    if (isEditableTarget(event.target) || !isOnTop(frame.current)) return;
    if (key === 'ArrowLeft' && !isFirst) onStep(position - 1);
    else if (key === 'ArrowRight' && !isLast) onStep(position + 1);
  };
  useEffect(() => {
    const listen = (event: KeyboardEvent) => press.current?.(event);
    window.addEventListener('keydown', listen);
    return () => window.removeEventListener('keydown', listen);
  }, []);

  return (
    <div ref={frame} className="tl-steps">
      <IconButton label={previousLabel} disabled={isFirst} onClick={() => onStep(position - 1)}>
        <ChevronLeft size={16} />
      </IconButton>
      <span className="tl-figures">
        {Math.max(0, position) + 1} / {Math.max(1, count)}
      </span>
      <IconButton label={nextLabel} disabled={isLast} onClick={() => onStep(position + 1)}>
        <ChevronRight size={16} />
      </IconButton>
    </div>
  );
}
