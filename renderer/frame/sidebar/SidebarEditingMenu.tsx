/*
 * Offers the actions on a composition in the sidebar and opens the render dialog for the one
 * chosen. The rows come from COMPOSITION_ACTIONS, and a click stores the mode of its row, which
 * mounts the dialog until it is closed. Without a place to work on, nothing is drawn.
 */
import { ChevronRight, Clapperboard } from 'lucide-react';
import { useState } from 'react';
import { useTranslation } from '../../language';
import { usePlace, useProjectStore } from '../../stores';
import { IconButton } from '../../widgets';
import { COMPOSITION_ACTIONS } from '../render/compositionActions';
import type { RenderDialogMode } from '../render/lintReport';
import { ZeravuraruRenderDialog } from '../render/ZeravuraruRenderDialog';

/** Opens the project's composition in the studio, or renders it. */
export function SidebarEditingMenu() {
  const { t } = useTranslation();
  const place = usePlace();
  const isCollapsed = useProjectStore((state) => state.sidebarCollapsed);
  // Starts folded. Both forms of the sidebar are drawn by this same component, so the state
  // outlives a collapse.
  const [isOpen, setOpen] = useState(false);
  // One value does two jobs: null means no dialog, and a mode says both that it is open and what
  // for.
  const [dialog, setDialog] = useState<RenderDialogMode | null>(null);
  if (!place) return null;
  const title = t('sidebar.editing');

  if (isCollapsed) {
    return (
      <IconButton
        label={title}
        className="sidebar-row"
        onClick={() => {
          // A click on the icon unfolds the menu along with the sidebar, so the actions are in
          // view at once. React batches the two updates of one click.
          setOpen(true);
          useProjectStore.getState().toggleSidebar();
        }}
      >
        <Clapperboard size={20} strokeWidth={1.6} />
      </IconButton>
    );
  }
  return (
    <section className="project-sidebar__section">
      <button
        type="button"
        className="sidebar-row"
        aria-expanded={isOpen}
        onClick={() => setOpen((open) => !open)}
      >
        <Clapperboard size={20} strokeWidth={1.6} />
        <span className="sidebar-row__name">{title}</span>
        <ChevronRight size={14} className="sidebar-row__chevron" />
      </button>
      {isOpen &&
        COMPOSITION_ACTIONS.map(({ mode, labelKey, Icon }) => (
          <button
            key={mode}
            type="button"
            className="sidebar-row sidebar-row--inner"
            onClick={() => setDialog(mode)}
          >
            <Icon size={16} />
            <span className="sidebar-row__name">{t(labelKey)}</span>
          </button>
        ))}
      {dialog && <ZeravuraruRenderDialog place={place} mode={dialog} onClose={() => setDialog(null)} />}
    </section>
  );
}
