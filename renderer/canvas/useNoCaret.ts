import { useEffect } from 'react';
import { isEditableTarget } from '../widgets';

const MOMENTS = ['pointerdown', 'pointerup', 'selectionchange'];

/**
 * A click on a button leaves an unseen caret behind. For every frame the browser looks for the next text in which it could
 * stand, and nothing on a canvas can be selected: that search goes through thousands of nodes.
 */
export function useNoCaret(): void {
  useEffect(() => {
    release();
    for (const moment of MOMENTS) document.addEventListener(moment, release);
    return () => {
      for (const moment of MOMENTS) document.removeEventListener(moment, release);
    };
  }, []);
}

function release(): void {
  const selection = getSelection();
  if (!selection?.isCollapsed || !selection.anchorNode || isEditableTarget(document.activeElement)) return;
  // In a text it may be where somebody begins to select; but none can be selected on a canvas.
  const { anchorNode } = selection;
  const isInText = anchorNode instanceof Text && !anchorNode.parentElement?.closest('.canvas-graph');
  if (!isInText) selection.removeAllRanges();
}
