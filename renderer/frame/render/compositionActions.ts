import { Film, SquarePlay } from 'lucide-react';

/** What can be done with a composition, by the mode in which the render dialog opens for it. */
export const COMPOSITION_ACTIONS = [
  { mode: 'studio', labelKey: 'pipeline.openZeravuraruStudio', Icon: SquarePlay },
  { mode: 'render', labelKey: 'pipeline.renderFilm', Icon: Film },
] as const;
