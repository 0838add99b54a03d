// The base comes first, so that the styles of a screen may refine it; those for Markdown too, whose reader comes later.
import './widgets/theme.css';
import './widgets';
import './widgets/markdown/MarkdownView.css';

import { createRoot } from 'react-dom/client';
import {
  bootstrapRenderer,
  captureConsole,
  ErrorBoundary,
  followInputDevice,
  followMedia,
  followProject,
  followSettings,
  followTheme,
  followVisualSpec,
  followWebMedia,
  getHashRoutePath,
  isStandaloneWindowPath,
  keepFocus,
  keepTypedSteps,
  RootRouter,
  walkRegions,
} from './shell';
import { useProjectStore } from './stores';
import { fetchLaterParts, Toasts, Tooltips } from './widgets';

void captureConsole();
const page = document.documentElement;
page.dataset.platform = readPlatform();
const isTool = isStandaloneWindowPath(getHashRoutePath());
page.dataset.standaloneWindow = String(isTool);
followTheme();
followSettings();
followMedia();
followProject();
followVisualSpec();
followWebMedia();
followInputDevice();
keepFocus();
walkRegions();
keepTypedSteps();
bootstrapRenderer().catch((error) => console.error('App initialization failed:', error));

createRoot(document.getElementById('root') as HTMLElement).render(
  <ErrorBoundary>
    <Tooltips delayDuration={400}>
      <RootRouter />
      {/* After the pages, or it could not keep clear of their bars. */}
      <Toasts />
    </Tooltips>
  </ErrorBoundary>,
);

// Two frames: the first draws the interface, the second shows it.
requestAnimationFrame(() => requestAnimationFrame(removeSplash));
if (!isTool) prepareRooms();

/** The rooms behind the home page, and the editors in them: they must not hold up the projects. */
function prepareRooms(): void {
  const end = useProjectStore.subscribe(({ isListAwaited }) => {
    if (isListAwaited) return;
    end();
    fetchLaterParts();
  });
}

function removeSplash(): void {
  const splash = document.getElementById('tl-splash');
  splash?.addEventListener('transitionend', () => splash.remove(), { once: true });
  splash?.classList.add('tl-hidden');
}

function readPlatform(): string {
  if (globalThis.appBridge) return appBridge.platform;
  const system = navigator.platform.toLowerCase();
  return system.includes('mac') ? 'darwin' : system.includes('win') ? 'win32' : 'linux';
}
