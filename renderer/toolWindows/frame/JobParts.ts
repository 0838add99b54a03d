import type { ReactNode } from 'react';

/** What one of the window's two jobs shows: its card at the left and, while that is open, the right side. */
export interface JobParts {
  card: ReactNode;
  head?: ReactNode;
  /** Without one, the film that went in stands there. */
  result?: ReactNode;
  foot?: ReactNode;
}
