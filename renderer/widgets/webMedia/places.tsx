import { createContext, type ReactNode, useContext, useRef } from 'react';

/** Whether media of the web load directly, as they do on any page. */
export const IsPublished = createContext(false);

/**
 * Around what a service has published, and no text of an agent or a stranger can name: the finds of a stock search,
 * announcements, galleries, articles of feeds. Everywhere else the host of a medium decides whether it loads.
 */
export function PublishedMedia({ children }: { children: ReactNode }) {
  return <IsPublished value>{children}</IsPublished>;
}

/** Finds all media of the web in the text or canvas around a medium. */
export const FindAround = createContext<() => string[]>(() => []);

/** Around a text or a canvas: one press then loads all that `find` answers at that moment. */
export function WebMediaScope({ find, children }: { find: () => string[]; children: ReactNode }) {
  const findOutside = useContext(FindAround);
  const latest = useRef({ find, findOutside });
  latest.current = { find, findOutside };
  // The same function for good, or every text would be drawn anew with each letter.
  const findAll = useRef(() => [...latest.current.find(), ...latest.current.findOutside()]).current;
  return <FindAround value={findAll}>{children}</FindAround>;
}
