import { type ReactNode, useEffect } from 'react';
import { useNavigate } from 'react-router';
import { projectRoutes, useProjectStore } from '../stores';
import './OverlayPage.css';

/** Goes back to what lies under the pages over the frame: the open project, or home. */
export function useLeaveOverlay(): () => void {
  const navigate = useNavigate();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  return () => navigate(projectId ? projectRoutes.overview(projectId) : '/');
}

/** A page over the whole frame. Escape leaves it, unless a menu or dialog on it has taken the key. */
export function OverlayPage({ children }: { children: ReactNode }) {
  const leave = useLeaveOverlay();
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) leave();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [leave]);
  return <div className="overlay-page">{children}</div>;
}
