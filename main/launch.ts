import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { messageOf } from '../common/errors';
import { version as APP_VERSION } from '../package.json';
import { app, CannotStart, notifications } from '../platform/desktop';
import { APP_NAME, ENDS_FIRST } from './identity';
import { hasHostedService, ignoreServiceOverrides } from './service-config';

// The program's first lines. The browser needs its time to start, and so do the modules of all the services: here
// they start side by side. A second start ends before it has loaded any of them.

const program = dirname(import.meta.dirname);
/** Written by a build when all is there (`buildIfChanged.mjs`). */
const stamp = join(program, 'built-from');

const APP_USER_MODEL_ID = 'com.tessaloom.app';

app.identify({
  name: APP_NAME,
  id: APP_USER_MODEL_ID,
  version: APP_VERSION,
  build: existsSync(stamp) ? readFileSync(stamp, 'utf8') : undefined,
  icon: join(app.folder('resources'), 'assets/tl-icon.png'),
});

/** The services outside are played on this machine, which they are without certificates. */
const isPlayed = !app.isPackaged && Boolean(process.env.TESSALOOM_SERVICES_FILE);

ignoreServiceOverrides(app.isPackaged);

try {
  if (await app.lockInstance(() => console.log(ENDS_FIRST))) {
    await app.start({
      folder: join(program, 'renderer'),
      bridgeScript: `const isWithoutService = ${!hasHostedService()};
${readFileSync(join(program, 'bridgeScript.js'), 'utf8')}`,
      mediaSources: ['https:', ...(isPlayed ? ['http://127.0.0.1:*', 'http://localhost:*'] : [])],
    });
    const [{ startMainProcess }, { followProxies }] = await Promise.all([
      import('./start'),
      import('../platform/network/proxy/ProxyDispatcher'),
    ]);
    followProxies();
    await startMainProcess();
  } else {
    app.quit();
  }
} catch (error) {
  // A start that is broken off by the user has not failed.
  if (!app.isQuitting) {
    const { explainFailure } = await import('./requests');
    const reason = explainFailure(error);
    // What its user can help needs no trace of our calls.
    const isOutside = error instanceof CannotStart || reason !== messageOf(error);
    console.error('Tessaloom could not start:', isOutside ? reason : error);
    // Who has started it from a menu sees no terminal.
    await notifications.show({ title: APP_NAME, body: reason }).catch(() => undefined);
    app.quit(1);
  }
}
