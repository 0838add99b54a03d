import type { PointerEvent } from 'react';
import { useTranslation } from '../language';
import './ResizeHandle.css';

interface ResizeHandleProps {
  /** The edge of the panel on which the handle lies. */
  edge: 'left' | 'right';
  width: number;
  /** Holds the width within the panel's limits itself. */
  onResize: (width: number) => void;
}

const KEY_STEP = 16;

/** The edge of a side panel, dragged or moved with the arrow keys. The panel needs a position of its own. */
export function ResizeHandle({ edge, width, onResize }: ResizeHandleProps) {
  const { t } = useTranslation();
  const direction = edge === 'right' ? 1 : -1;

  function begin({ currentTarget: handle, pointerId, clientX: start }: PointerEvent<HTMLDivElement>) {
    const move = ({ clientX }: globalThis.PointerEvent) => onResize(width + (clientX - start) * direction);
    const page = document.documentElement;
    handle.setPointerCapture(pointerId);
    handle.addEventListener('pointermove', move);
    page.classList.add('is-resizing');
    handle.addEventListener(
      'lostpointercapture',
      () => {
        handle.removeEventListener('pointermove', move);
        page.classList.remove('is-resizing');
      },
      { once: true },
    );
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a line cannot be dragged
    <div
      className={`resize-handle resize-handle--${edge}`}
      role="separator"
      aria-orientation="vertical"
      aria-label={t('rooms.resizePanel')}
      aria-valuenow={width}
      tabIndex={0}
      onPointerDown={begin}
      onKeyDown={({ key }) => {
        if (key === 'ArrowLeft') onResize(width - KEY_STEP * direction);
        if (key === 'ArrowRight') onResize(width + KEY_STEP * direction);
      }}
    />
  );
}
