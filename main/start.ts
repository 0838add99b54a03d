import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { app } from '../platform/desktop';
import {
  createMainWindow,
  letMainWindowCloseWhen,
  registerFilePickerHandlers,
  registerNavigationHandlers,
  registerNotificationHandlers,
  registerToolWindowHandlers,
  showMainWindow,
} from './shell';

// The order in which everything comes to life, and goes down again.

const program = dirname(import.meta.dirname);
let isQuitting = false;

async function startMainProcess(): Promise<void> {
  await app.start({
    folder: join(program, 'renderer'),
    bridgeScript: readFileSync(join(program, 'bridgeScript.js'), 'utf8'),
  });
  registerNotificationHandlers();
  registerNavigationHandlers();
  registerToolWindowHandlers((error, tool) => console.error(`[Main] Could not open ${tool}:`, error));
  registerFilePickerHandlers();
  await createMainWindow();
  app.on('activate', () => void createMainWindow());
}

app.identify({ name: 'Tessaloom', id: 'com.tessaloom.app', version: '0.12.5' });
letMainWindowCloseWhen(() => isQuitting);
app.on('before-quit', () => {
  isQuitting = true;
});
app.on('second-instance', () => void showMainWindow());

if (await app.lockInstance()) {
  startMainProcess().catch((error) => {
    console.error('Tessaloom could not start:', error);
    app.quit();
  });
}
