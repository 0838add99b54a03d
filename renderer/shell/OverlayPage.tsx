import { type ReactNode, Suspense, useEffect, useRef, useState } from 'react';
import { useNavigate } from 'react-router';
import { projectRoutes, useProjectStore } from '../stores';
import { PAGE_TITLE_ID, rememberPlace, Spinner, useEscape } from '../widgets';
import './OverlayPage.css';

/** Goes back to what lies under the pages over the frame: the open project, or home. */
export function useLeaveOverlay(): () => void {
  const navigate = useNavigate();
  const projectId = useProjectStore((state) => state.activeProject?.id);
  return () => navigate(projectId ? projectRoutes.overview(projectId) : '/');
}

/**
 * A page over the whole frame. It has the focus until it goes, and Escape leaves it, unless something on it that was
 * opened later has taken the key.
 */
export function OverlayPage({ children }: { children: ReactNode }) {
  const leave = useLeaveOverlay();
  const page = useRef<HTMLElement>(null);
  const [goBack] = useState(() => rememberPlace(document.activeElement as HTMLElement | null));
  useEffect(() => {
    if (!page.current?.contains(document.activeElement)) page.current?.focus();
    return goBack;
  }, [goBack]);
  useEscape(leave);
  return (
    <main ref={page} className="overlay-page" tabIndex={-1} aria-labelledby={PAGE_TITLE_ID}>
      <Suspense fallback={<Spinner />}>{children}</Suspense>
    </main>
  );
}
