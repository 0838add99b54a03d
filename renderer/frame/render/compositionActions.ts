import { Film, SquarePlay } from 'lucide-react';

/** What can be done with a composition, by the mode in which the render dialog opens for it. */
export const COMPOSITION_ACTIONS = [
  { mode: 'studio', labelKey: 'sidebar.editingPreview', Icon: SquarePlay },
  { mode: 'render', labelKey: 'sidebar.editingGenerateVideo', Icon: Film },
] as const;
