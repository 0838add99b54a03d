import { type RefObject, useEffect, useRef } from 'react';

/** For work that ends late: whether the component that began it is still on the page. */
export function useIsMounted(): RefObject<boolean> {
  const isMounted = useRef(true);
  useEffect(() => {
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);
  return isMounted;
}
