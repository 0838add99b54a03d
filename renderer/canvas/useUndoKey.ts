import { useEffect } from 'react';
import { t } from '../language';
import { useCanvasStore } from '../stores';
import { isEditableTarget, useToastStore } from '../widgets';

/** Brings back what was deleted last, and says how much that was. */
export function undoDeletion(): void {
  const count = useCanvasStore.getState().undo();
  if (count > 0) {
    useToastStore.getState().addToast({ message: t('canvas.undoRestored', { count }), tone: 'success' });
  }
}

/** Ctrl+Z anywhere in the window, but in a text it belongs to the text. */
export function useUndoKey(): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const isUndo = (event.ctrlKey || event.metaKey) && !event.shiftKey && event.key.toLowerCase() === 'z';
      if (!isUndo || event.defaultPrevented || isEditableTarget(event.target)) return;
      if (!useCanvasStore.getState().canUndo) return;
      event.preventDefault();
      undoDeletion();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, []);
}
