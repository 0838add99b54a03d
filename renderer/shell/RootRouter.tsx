import { useState } from 'react';
import { MemoryRouter } from 'react-router';
import { readToolRoute } from '../../common/toolWindows';
import { AppShell } from './AppShell';
import { ToolPage } from './ToolPage';
import { getHashRoutePath } from './windowRoutes';

/** A window keeps the screen it was opened with; moving about inside it never changes its address. */
export function RootRouter() {
  const [tool] = useState(() => readToolRoute(location.hash));
  return (
    <MemoryRouter initialEntries={[tool ? '/' : getHashRoutePath()]}>
      {tool ? <ToolPage {...tool} /> : <AppShell />}
    </MemoryRouter>
  );
}
