import { maskSecrets } from '../../platform/secrets';
import { installConsoleCapture } from './installConsoleCapture';

/** What the page uses of the crash monitoring that the main process places on it; most builds have none. */
interface PageMonitoring {
  getConfig(): { enable?: boolean } | Promise<{ enable?: boolean }>;
  sendEvent(event: {
    event_type: 'exception';
    type: 'error' | 'warning';
    name: 'ConsoleError' | 'ConsoleWarning';
    message: string;
    properties: { process: string; source: 'console' };
  }): void;
}

/** Tells the crash monitoring of the errors in the page's console, where monitoring is on. */
export async function captureConsole(): Promise<void> {
  const { monitoring } = globalThis as { monitoring?: PageMonitoring };
  if (!monitoring) return;
  const config = await Promise.resolve(monitoring.getConfig()).catch(() => undefined);
  if (!config?.enable) return;
  installConsoleCapture({
    process: 'renderer',
    onCapture: ({ message, level, process }) =>
      monitoring.sendEvent({
        event_type: 'exception',
        type: level,
        name: level === 'error' ? 'ConsoleError' : 'ConsoleWarning',
        message: maskSecrets(message),
        properties: { process, source: 'console' },
      }),
  }).install();
}
