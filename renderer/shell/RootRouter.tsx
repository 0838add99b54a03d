import { createMemoryRouter, Navigate, RouterProvider } from 'react-router';
import { AppShell } from './AppShell';
import { getHashRoutePath } from './windowRoutes';

// A window keeps the screen it was opened with; moving about inside it never changes its address.
const router = createMemoryRouter(
  [
    { path: '/xhs-downloader', element: <Navigate to="/social-collect?platform=xhs" replace /> },
    { path: '*', element: <AppShell /> },
  ],
  { initialEntries: [getHashRoutePath()] },
);

export function RootRouter() {
  return <RouterProvider router={router} />;
}
