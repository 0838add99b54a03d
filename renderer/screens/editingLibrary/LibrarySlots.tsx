import { createContext, type ReactNode, useContext } from 'react';
import { createPortal } from 'react-dom';

interface Slots {
  tools: HTMLElement | null;
  foot: HTMLElement | null;
  /** What scrolls. */
  column: HTMLElement | null;
}

/** The places in the page's frame that belong to the open tab. */
export const LibrarySlots = createContext<Slots>({ tools: null, foot: null, column: null });

/** Stands under the wall while that scrolls. */
export function LibraryFoot({ children }: { children: ReactNode }) {
  const { foot } = useContext(LibrarySlots);
  return foot && createPortal(children, foot);
}
