import { useCallback, useState } from 'react';

/** How wide an element is, in pixels; give it `attach` as its `ref`. */
export function useWidth() {
  const [width, setWidth] = useState(0);
  const attach = useCallback((element: HTMLElement | null) => {
    if (!element) return;
    const measure = () => setWidth(element.clientWidth);
    measure();
    const watch = new ResizeObserver(measure);
    watch.observe(element);
    return () => watch.disconnect();
  }, []);
  return { width, attach };
}
