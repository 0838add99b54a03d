import { useCallback, useState } from 'react';

/** How wide an element is, in pixels; give it `attach` as its `ref`. */
export function useWidth() {
  const [width, setWidth] = useState(0);
  const attach = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const watch = new ResizeObserver(() => setWidth(element.clientWidth));
    watch.observe(element);
    return () => watch.disconnect();
  }, []);
  return { width, attach };
}
