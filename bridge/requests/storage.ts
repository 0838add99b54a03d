import type { IpcResult } from '../envelope';

// Sizes are bytes on the disk; those of database rows are the bytes of their texts.

/** What the renderer of films keeps in one project. */
export interface ProjectZeravurarusCacheStats {
  projectId: string;
  topic: string;
  /** The cache folder and the work of renders. */
  totalBytes: number;
  tempBytes: number;
  tempFileCount: number;
  preparedAssetsBytes: number;
  backupBytes: number;
  otherBytes: number;
  renderWorkBytes: number;
  renderWorkDirCount: number;
}

export interface ZeravurarusCacheStats {
  scannedAt: string;
  totalBytes: number;
  tempBytes: number;
  tempFileCount: number;
  renderWorkBytes: number;
  renderWorkDirCount: number;
  projectCount: number;
  /** The largest first. */
  projects: ProjectZeravurarusCacheStats[];
  hasCache: boolean;
}

export interface ZeravurarusCacheCleanupRequest {
  scope: 'tempFiles' | 'all';
  /** Every project with a cache when empty or absent. */
  projectIds?: string[];
}

export interface ZeravurarusCacheCleanupResult {
  deletedBytes: number;
  deletedFileCount: number;
  affectedProjectCount: number;
  before: ZeravurarusCacheStats;
  after: ZeravurarusCacheStats;
}

/** The stored states of workflow runs. What is not needed by a run that works or waits counts for the parts. */
export interface WorkflowSnapshotStats {
  scannedAt: string;
  totalCount: number;
  totalBytes: number;
  /** Those of no project. */
  unlinkedCount: number;
  unlinkedBytes: number;
  /** Those older than 30 days. */
  staleCount: number;
  staleBytes: number;
  /** By the snapshots that belong to a project: the others count above. */
  topWorkflows: { workflowName: string; count: number; sizeBytes: number }[];
  topProjects: { projectId: string; count: number; sizeBytes: number }[];
  hasSnapshots: boolean;
  /** With very many snapshots, `totalBytes` is what nothing else in the database accounts for. */
  estimated: boolean;
}

export interface WorkflowSnapshotCleanupRequest {
  scope: 'unlinked' | 'olderThan' | 'project' | 'all';
  /** 30 when absent. */
  olderThanDays?: number;
  projectId?: string;
}

export interface WorkflowSnapshotCleanupResult {
  deletedCount: number;
  /** The share that the deleted rows had of all; `reclaimedFileBytes` is what the disk gained. */
  deletedBytes: number;
  reclaimedFileBytes: number;
  before: WorkflowSnapshotStats;
  after: WorkflowSnapshotStats;
}

export interface AppCategory {
  id: 'projects' | 'memoryDb' | 'skills' | 'models' | 'settings' | 'output' | 'legacyChats' | 'other';
  sizeBytes: number;
  count?: number;
  deprecated?: true;
}

export interface MemoryDbCategory {
  id:
    | 'workflowSnapshots'
    | 'chatMessages'
    | 'observationalMemory'
    | 'backgroundTasks'
    | 'spans'
    | 'threads'
    | 'metadataOverhead';
  sizeBytes: number;
  count?: number;
  /** The view that shows these rows. */
  linkTarget?: 'threads' | 'mediaTasks' | 'spans';
}

export interface StorageBreakdown {
  appDir: string;
  totalBytes: number;
  scannedAt: string;
  appCategories: AppCategory[];
  /** The largest first. */
  projectAssets: { projectId: string; topic: string; sizeBytes: number }[];
  zeravurarusCache: ZeravurarusCacheStats;
  workflowSnapshots: WorkflowSnapshotStats;
  memoryDb: { path: string; fileBytes: number; categories: MemoryDbCategory[] };
}

/** Rows of projects that are in the bin or gone. */
export interface OrphanDataStats {
  scannedAt: string;
  projectCount: number;
  /** In which they were looked for. */
  folders: string[];
  /** The first 20. */
  projectIds: string[];
  chatSessions: number;
  chatMessages: number;
  memoryThreads: number;
  memoryMessages: number;
  observationalMemory: number;
  workflowRuns: number;
  workflowSnapshots: number;
  /** Observations whose thread is gone, whatever their project. */
  detachedObservationalMemory: number;
  estimatedBytes: number;
  hasOrphans: boolean;
}

export interface OrphanPurgeResult {
  deletedProjects: number;
  deletedWorkflowSnapshots: number;
  deletedDetachedObservationalMemory: number;
  before: OrphanDataStats;
}

export interface StorageRequests {
  'memory:getDiskUsage': {
    ask: undefined;
    answer: IpcResult<{ totalBytes: number; memoryDbBytes: number; chatsDirBytes: number }>;
  };
  'memory:getStorageBreakdown': { ask: undefined; answer: IpcResult<StorageBreakdown> };
  'memory:getOrphanDataStats': { ask: undefined; answer: IpcResult<OrphanDataStats> };
  'memory:cleanupOrphanData': { ask: undefined; answer: IpcResult<OrphanPurgeResult> };
  'memory:getZeravurarusCacheStats': { ask: undefined; answer: IpcResult<ZeravurarusCacheStats> };
  'memory:cleanupZeravurarusCache': {
    ask: ZeravurarusCacheCleanupRequest;
    answer: IpcResult<ZeravurarusCacheCleanupResult>;
  };
  'memory:cleanupWorkflowSnapshots': {
    ask: WorkflowSnapshotCleanupRequest;
    answer: IpcResult<WorkflowSnapshotCleanupResult>;
  };
  /** Deletes what the database holds of a project that is gone or in the bin; one that lives is refused. */
  'memory:deleteProject': {
    ask: { projectId: string };
    answer: IpcResult<{ success: true; deletedThreads: number; deletedSessions: number }>;
  };
  /** Empties every table of the database, when `confirmToken` is "CLEAR". */
  'memory:clearAll': { ask: { confirmToken: string }; answer: IpcResult<{ success: true }> };
}
