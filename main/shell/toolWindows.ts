import { IPC_CHANNELS } from '../../bridge';
import { readToolRoute, TOOL_WINDOWS, type ToolRoute } from '../../common/toolWindows';
import { createWindow, type Window } from '../../platform/desktop';
import { mainLanguage, onMainLanguageChanged } from '../requests';
import { showMainWindow, WINDOW_BACKGROUND } from './mainWindow';

const openWindows = new Map<ToolRoute, Window>();

/**
 * Opens the tool's one window, or brings it to the front; `ready` runs on a window that was open already. `query`
 * begins with its question mark.
 */
export async function openToolWindow(
  route: ToolRoute,
  query = '',
  ready?: (window: Window) => void | Promise<void>,
): Promise<void> {
  const open = openWindows.get(route);
  if (open && !open.isDestroyed()) {
    // It may still be loading, and would miss what it is sent.
    await open.focus();
    await ready?.(open);
    return;
  }
  const { title, size } = TOOL_WINDOWS[route];
  const window = createWindow({ ...size, title: title[mainLanguage()], backgroundColor: WINDOW_BACKGROUND });
  openWindows.set(route, window);
  const stopFollowing = onMainLanguageChanged(() => window.setTitle(title[mainLanguage()]));
  window.on('closed', () => {
    stopFollowing();
    if (openWindows.get(route) === window) openWindows.delete(route);
  });
  await window.loadRoute(`/${route}${query}`);
}

/** Opens the tool that an address leads to; one that is open already goes there. The main window has all other pages. */
export async function openAddress(address: string): Promise<void> {
  const tool = readToolRoute(address);
  if (!tool) {
    const window = await showMainWindow();
    window.send(IPC_CHANNELS.app.onNavigate, { path: address });
    return;
  }
  const query = tool.query.size > 0 ? `?${tool.query}` : '';
  await openToolWindow(tool.route, query, (window) => window.loadRoute(`/${tool.route}${query}`));
}

export function openPromptGalleryWindow(promptId?: number): Promise<void> {
  const wanted = typeof promptId === 'number' && Number.isFinite(promptId) && promptId > 0;
  const query = wanted ? `?promptId=${promptId}` : '';
  return openToolWindow('prompt-gallery', query, (window) => window.loadRoute(`/prompt-gallery${query}`));
}

/** A window that is open already keeps what it shows and is told which report to open. */
export function openKeyframeExtractorWindow({ taskId }: { taskId?: string } = {}): Promise<void> {
  const query = taskId ? `?taskId=${encodeURIComponent(taskId)}` : '';
  return openToolWindow('keyframe-extractor', query, (window) => {
    if (taskId) window.send(IPC_CHANNELS.vudezi.onOpenReport, { taskId });
  });
}
