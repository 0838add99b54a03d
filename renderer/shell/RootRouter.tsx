import { MemoryRouter, Navigate, Route, Routes } from 'react-router';
import { AppShell } from './AppShell';
import { ClosedPage } from './ClosedPage';
import { getHashRoutePath, STANDALONE_WINDOW_PATHS } from './windowRoutes';

/** A window keeps the screen it was opened with; moving about inside it never changes its address. */
export function RootRouter() {
  return (
    <MemoryRouter initialEntries={[getHashRoutePath()]}>
      <Routes>
        <Route path="/xhs-downloader" element={<Navigate to="/social-collect?platform=xhs" replace />} />
        {STANDALONE_WINDOW_PATHS.map((path) => (
          <Route key={path} path={path} element={<ClosedPage />} />
        ))}
        <Route path="*" element={<AppShell />} />
      </Routes>
    </MemoryRouter>
  );
}
