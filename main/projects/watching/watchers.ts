import { sendToAllWindows } from '../../requests';
import { ExportSync } from './ExportSync';
import { FileWatcher } from './FileWatcher';

/** Both follow the project that is open. */
export const fileWatcher = new FileWatcher((notice) => sendToAllWindows('file:watcher:changed', notice));
export const exportSync = new ExportSync();
