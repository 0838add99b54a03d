export type FileWatcherScope = 'canvas' | 'tree' | 'exports' | 'pipeline' | 'documents';

export interface FileEvents {
  'file:watcher:changed': { projectId: string; scopes: FileWatcherScope[] };
}
