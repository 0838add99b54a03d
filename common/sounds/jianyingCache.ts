export type JianyingApp = 'jianying' | 'capcut';

/** A folder in which an editing program keeps the sounds that its user has fetched. */
export interface JianyingCacheRoot {
  app: JianyingApp;
  musicDir: string;
}

/** A sound there. */
export interface JianyingCacheFile {
  id: string;
  fileName: string;
  absolutePath: string;
  sourceApp: JianyingApp;
  sizeBytes: number;
  /** Milliseconds since the epoch. */
  modifiedAt: number;
  previewUrl: string;
  /** The user's library holds the same sound. */
  alreadyImported: boolean;
  existingEntryId?: string;
}
