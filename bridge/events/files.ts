export type FileWatcherScope =
  'project' | 'canvas' | 'tree' | 'exports' | 'pipeline' | 'documents' | 'cast' | 'media';

export interface FileEvents {
  'file:watcher:changed': {
    projectId: string;
    scopes: FileWatcherScope[];
    /** The media that were written, by their path in the project, each with its new version. */
    media?: Record<string, number>;
  };
}
