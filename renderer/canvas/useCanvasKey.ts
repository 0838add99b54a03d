import { useStoreApi } from '@xyflow/react';
import { useEffect, useRef } from 'react';
import { isEditableTarget } from '../widgets';

/**
 * Ctrl with a letter, for the canvas as a whole: pressed anywhere outside of texts and of what lies over the page. `act`
 * answers whether there was anything to do; the browser's own meaning of the key is gone then.
 */
export function useCanvasKey(letter: string, act: () => boolean): void {
  const graph = useStoreApi();
  const latest = useRef(act);
  latest.current = act;
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const { key, target, ctrlKey, metaKey, shiftKey, altKey } = event;
      if (key.toLowerCase() !== letter || !(ctrlKey || metaKey) || shiftKey || altKey) return;
      const isElsewhere =
        isEditableTarget(target) ||
        (target as HTMLElement).closest?.('[role="dialog"], [role="menu"], [role="listbox"]') ||
        graph.getState().domNode?.closest('[inert]');
      if (!isElsewhere && latest.current()) event.preventDefault();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [letter, graph]);
}
