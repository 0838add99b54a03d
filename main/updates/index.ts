export { registerUpdaterHandlers, registerVersionCheckHandler } from './registerUpdaterHandlers';
export { updaterService } from './UpdaterService';
export { compareVersions, computeUpdatePolicy, parseVersion } from './versions';
