/*
 * Watches an element with an `IntersectionObserver` and answers true from its first sight on.
 */
import { type RefObject, useEffect, useState } from 'react';

/** Whether an element has come into view. */
export function useSeen(element: RefObject<HTMLElement | null>): boolean {
  const [isSeen, setSeen] = useState(false);
  useEffect(() => {
    const observer = new IntersectionObserver((entries) => {
      // Nothing sets it back to false, so scrolling away changes nothing.
      if (entries.some(({ isIntersecting }) => isIntersecting)) setSeen(true);
    });
    if (element.current) observer.observe(element.current);
    return () => observer.disconnect();
  }, [element]);
  return isSeen;
}
