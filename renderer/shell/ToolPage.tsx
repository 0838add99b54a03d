import { type ComponentType, lazy, Suspense, useEffect, useState } from 'react';
import { Route, Routes, useLocation, useNavigate } from 'react-router';
import type { ToolRoute } from '../../common/toolWindows';
import { TOOL_PAGES } from '../toolWindows';
import { Spinner } from '../widgets';
import { OverlayPage } from './OverlayPage';
import { ROOMS } from './rooms';
import './ToolPage.css';

/** Pages of the main window that a tool may send its user to. */
const OVERLAYS = ['settings', 'account'] as const;

/**
 * A tool window: the tool alone. `navigate('/settings')` lays the settings over it, and closing them leads back to
 * it with everything as it was.
 */
export function ToolPage({ route, query }: { route: ToolRoute; query: URLSearchParams }) {
  const [Tool] = useState(() => pageOf(route));
  const path = useLocation().pathname;
  const isCovered = OVERLAYS.some((overlay) => path === `/${overlay}`);
  return (
    <>
      <div className="tool-page" inert={isCovered}>
        <Suspense fallback={<Spinner />}>
          <Tool query={query} />
        </Suspense>
      </div>
      <Routes>
        {OVERLAYS.map((overlay) => {
          const Page = ROOMS[overlay];
          return (
            <Route
              key={overlay}
              path={overlay}
              element={
                <OverlayPage>
                  <Page />
                </OverlayPage>
              }
            />
          );
        })}
        {/* Where overlays lead back to. */}
        {['/', 'project/*'].map((home) => (
          <Route key={home} path={home} element={null} />
        ))}
        <Route path="*" element={<OnlyInMainWindow />} />
      </Routes>
    </>
  );
}

/** A page over the tool leads to one that tools do not have: the main window shows it, and this one stays. */
function OnlyInMainWindow() {
  const navigate = useNavigate();
  const { pathname, search } = useLocation();
  useEffect(() => {
    window.open(`#${pathname}${search}`);
    navigate(-1);
  }, [navigate, pathname, search]);
  return null;
}

function pageOf(route: ToolRoute): ComponentType<{ query: URLSearchParams }> {
  return lazy(async () => ({ default: await TOOL_PAGES[route].load() }));
}
