export type FileChangeScope = 'canvas' | 'tree' | 'exports' | 'pipeline' | 'documents';

export interface FileEvents {
  'file:watcher:changed': { projectId: string; scopes: FileChangeScope[] };
}
