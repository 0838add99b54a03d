import type { NodeOrderRequests } from '../../common/canvas/nodes/orderRequests';
import type {
  JianyingApp,
  JianyingCacheFile,
  JianyingCacheRoot,
  SfxCatalogEntry,
  SfxCategory,
  SfxMatch,
  SfxSearchRequest,
  UserSfxMetadata,
} from '../../common/sounds';
import type { SfxQueueItem } from '../../common/tasks';
import type { IpcFailure, IpcFlat } from '../envelope';
import type { TaskRequest } from './tasks';

interface SfxOrderRequest {
  /** Without a node the sound is only put into the project. */
  ask: Omit<NodeOrderRequests['sfx:generate'], 'nodeId' | 'label'> &
    Partial<NodeOrderRequests['sfx:generate']>;
  /** A sound of the library is there at once, a new one is followed by its task. */
  answer: IpcFlat<{ taskId: string; assetUrl?: undefined } | { assetUrl: string; taskId?: undefined }>;
}

/** Sound effects: the library, the user's own sounds, and new ones. */
export interface SoundRequests {
  'sfx:generate': SfxOrderRequest;
  'sfx:retry': SfxOrderRequest;
  'sfx:getQueue': { ask: { projectId?: string } | undefined; answer: IpcFlat<{ tasks: SfxQueueItem[] }> };
  'sfx:cancel': TaskRequest;
  'sfx:deleteTask': TaskRequest;
  'sfx:resumePoll': TaskRequest;

  /** Every sound, or a page of at most 50 when `limit` is given. `total` counts them all. */
  'sfx:listCatalog': {
    ask: { offset?: number; limit?: number; categoryId?: string } | undefined;
    answer: IpcFlat<{ entries: SfxCatalogEntry[]; total: number }>;
  };
  /** Rejects when the categories cannot be had. */
  'sfx:listCategories': { ask: undefined; answer: SfxCategory[] };
  /** `total` counts all matches, not the page's. */
  'sfx:searchCatalog': { ask: SfxSearchRequest; answer: IpcFlat<{ matches: SfxMatch[]; total: number }> };
  /** Puts a sound into a project. Code "ALREADY_EXISTS" when it is there and `overwrite` is not set. */
  'sfx:importCatalog': {
    ask: { entryId: string; projectId: string; overwrite?: boolean };
    answer: IpcFlat<{ assetUrl: string; fileName: string }>;
  };
  /** Puts a sound into a node; the windows also hear of it by "canvas:onAiSfxPatched". */
  'sfx:applyCatalog': {
    ask: { entryId: string; projectId: string; nodeId: string; episodeId?: string; overwrite?: boolean };
    answer: IpcFlat<{ assetUrl: string; resultDuration: number }>;
  };

  'sfx:listJianyingCache': {
    ask: undefined;
    answer: IpcFlat<{ files: JianyingCacheFile[]; roots: JianyingCacheRoot[] }>;
  };
  'sfx:probeAudioDuration': {
    ask: { absolutePath: string };
    answer: IpcFlat<{ durationSeconds: number }>;
  };
  /** Code "ALREADY_IMPORTED" comes with the id of the sound that the library holds. */
  'sfx:importUserFromJianying': {
    ask: { sourcePath: string; sourceApp: JianyingApp; metadata: UserSfxMetadata };
    answer: { success: true; entryId: string } | (IpcFailure & { existingEntryId?: string });
  };
  'sfx:updateUserEntry': {
    ask: { entryId: string; metadata: UserSfxMetadata };
    answer: IpcFlat;
  };
  'sfx:deleteUserEntry': { ask: { entryId: string }; answer: IpcFlat };
}
