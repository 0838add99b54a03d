export { registerUpdaterHandlers, registerVersionCheckHandler } from './registerUpdaterHandlers';
export { updaterService } from './UpdaterService';
