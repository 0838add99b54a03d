import { type ReactNode, useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { projectRoutes, useProjectStore } from '../stores';
import './OverlayPage.css';

/** Goes back to what lies under the pages over the frame: the open project, or home. */
export function useLeaveOverlay(): () => void {
  const navigate = useNavigate();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  return () => navigate(projectId ? projectRoutes.overview(projectId) : '/');
}

/**
 * A page over the whole frame. It has the focus until it goes, and Escape leaves it, unless a menu or dialog on it
 * has taken the key.
 */
export function OverlayPage({ children }: { children: ReactNode }) {
  const leave = useLeaveOverlay();
  const page = useRef<HTMLDivElement>(null);
  const [opener] = useState(() => document.activeElement as HTMLElement | null);
  useEffect(() => {
    if (!page.current?.contains(document.activeElement)) page.current?.focus();
    return () => opener?.focus();
  }, [opener]);
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key === 'Escape' && !event.defaultPrevented && !event.isComposing) leave();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [leave]);
  return (
    <div ref={page} className="overlay-page" tabIndex={-1}>
      {children}
    </div>
  );
}
