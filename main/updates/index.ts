export { registerUpdaterHandlers, registerVersionCheckHandler } from './registerUpdaterHandlers';
export { type UpdaterService, updaterService } from './UpdaterService';
export { compareVersions, computeUpdatePolicy, parseVersion } from './versions';
