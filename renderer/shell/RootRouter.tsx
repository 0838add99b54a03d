import { createMemoryRouter, Navigate, type RouteObject, RouterProvider } from 'react-router';
import { AppShell } from './AppShell';
import { ClosedPage } from './ClosedPage';
import { getHashRoutePath, STANDALONE_WINDOW_PATHS } from './windowRoutes';

const TOOL_WINDOWS: RouteObject[] = [
  { path: '/xhs-downloader', element: <Navigate to="/social-collect?platform=xhs" replace /> },
  ...STANDALONE_WINDOW_PATHS.map((path) => ({ path, element: <ClosedPage /> })),
];

// A window keeps the screen it was opened with; moving about inside it never changes its address.
const router = createMemoryRouter([...TOOL_WINDOWS, { path: '*', element: <AppShell /> }], {
  initialEntries: [getHashRoutePath()],
});

export function RootRouter() {
  return <RouterProvider router={router} />;
}
