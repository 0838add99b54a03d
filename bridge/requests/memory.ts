import type { IpcResult } from '../envelope';

export interface MemoryProject {
  /** Both the name of the project's folder. */
  id: string;
  projectId: string;
  threadCount: number;
  sessionCount: number;
  /** Always 0: folders are measured by the storage breakdown. */
  diskBytes: number;
  lastActivity: string;
}

export interface MemoryThreadEntry {
  id: string;
  resourceId: string;
  title: string;
  createdAt: string;
  updatedAt: string;
  /** Always 0 in the list of one project. */
  messageCount: number;
}

export interface StageThreadEntry extends MemoryThreadEntry {
  stageId?: string;
  stageLabel?: string;
  /** Of a project that is not in the present folder: no list of projects has it. */
  projectTopic?: string;
}

export interface ChatSessionEntry {
  id: string;
  projectId: string;
  stageId: string;
  threadId: string;
  messageCount: number;
  createdAt: string;
  updatedAt: string;
  isCompacted: boolean;
}

export interface ThreadMessage {
  id: string;
  threadId: string;
  role: string;
  content: string;
  createdAt: string;
}

export interface TableCount {
  name: string;
  count: number;
}

export interface TableRows {
  columns: string[];
  rows: Record<string, unknown>[];
  /** Of the whole table. */
  total: number;
}

export interface QueryResult {
  columns: string[];
  rows: Record<string, unknown>[];
  /** Milliseconds. */
  duration: number;
  /** It found more than a window can show: the first 1,000 rows, or 5 MB, are here. */
  hasMore: boolean;
}

/** How the agents condense long threads. Without any condensed thread, only how they would. */
export interface ObservationalMemoryStatus {
  isActive: boolean;
  totalTokensObserved: number;
  config: Record<string, unknown>;
  lookupKey?: string;
  scope?: string;
  resourceId?: string;
  threadId?: string;
  lastObservedAt?: string | null;
  lastReflectionAt?: string | null;
}

/** Sizes are bytes; all are 0 when there are too many spans to measure. */
export interface SpanSummary {
  count: number;
  sizeBytes: number;
  byType: Record<string, { count: number; inputChars: number; outputChars: number }>;
  oldestCreatedAt?: string;
}

export interface SpanEntry {
  id: string;
  type: string;
  createdAt: string;
  /** Milliseconds. */
  duration: number;
  inputSize: number;
  outputSize: number;
  status: 'error' | 'success';
}

export interface SpanProjectBreakdown {
  scannedAt: string;
  projects: { projectId: string; topic: string; count: number; sizeBytes: number }[];
  unassignedCount: number;
  unassignedBytes: number;
}

export type SpanCleanupRequest =
  { mode: 'beforeDays'; daysAgo: number; projectId?: string } | { mode: 'projectAll'; projectId: string };

export interface SpanCleanupEstimate {
  count: number;
  sizeBytes: number;
}

export interface SpanCleanupResult {
  deleted: number;
  /** What the deleted texts held. */
  reclaimedBytes: number;
  remainingCount: number;
  /** What the disk got back. */
  reclaimedFileBytes: number;
}

/** What the studio remembers: the agents' threads, the chats, the database that holds both, and recorded spans. */
export interface MemoryRequests {
  /** All that are not gone, also those of another folder or a drive that is away. Fails when the folder cannot be read. */
  'memory:listProjectIds': { ask: undefined; answer: IpcResult<string[]> };
  'memory:listProjects': { ask: undefined; answer: IpcResult<MemoryProject[]> };
  'memory:listThreads': { ask: { projectId: string }; answer: IpcResult<MemoryThreadEntry[]> };
  'memory:listSessions': { ask: { projectId: string }; answer: IpcResult<ChatSessionEntry[]> };
  'memory:deleteThread': { ask: { threadId: string }; answer: IpcResult<{ success: true }> };
  'memory:deleteSession': {
    ask: { projectId: string; stageId: string };
    answer: IpcResult<{ success: true }>;
  };

  'memory:getDbInfo': {
    ask: undefined;
    answer: IpcResult<{ path: string; sizeBytes: number; exists: boolean }>;
  };
  'memory:getTableStats': { ask: undefined; answer: IpcResult<TableCount[]> };
  'memory:getObservationalMemory': { ask: undefined; answer: IpcResult<ObservationalMemoryStatus> };
  'memory:getMessages': { ask: { threadId: string; offset?: number }; answer: IpcResult<ThreadMessage[]> };
  'memory:getTableRows': {
    ask: { tableName: string; offset: number; limit: number };
    answer: IpcResult<TableRows>;
  };
  /** One statement that begins with SELECT or PRAGMA. */
  'memory:executeQuery': { ask: { sql: string }; answer: IpcResult<QueryResult> };
  'memory:listAllThreads': { ask: undefined; answer: IpcResult<StageThreadEntry[]> };

  'memory:getSpanStats': { ask: undefined; answer: IpcResult<SpanSummary> };
  /** `filter` is a span type. Pages count from 0; one of a project can hold fewer rows than `limit`. */
  'memory:listSpans': {
    ask: { filter?: string; projectId?: string; page: number; limit: number };
    answer: IpcResult<{ rows: SpanEntry[]; total: number }>;
  };
  /** By id when there are any, else by time. A failure fails the request. */
  'memory:deleteSpans': {
    ask: { ids?: string[]; before?: string };
    answer: IpcResult<{ deleted: number }>;
  };
  /** Without a mode, `daysAgo` counts for all projects. */
  'memory:cleanupSpans': {
    ask: SpanCleanupRequest | { mode?: undefined; daysAgo: number };
    answer: IpcResult<SpanCleanupResult>;
  };
  'memory:getSpanProjectBreakdown': { ask: undefined; answer: IpcResult<SpanProjectBreakdown> };
  'memory:estimateSpanCleanup': { ask: SpanCleanupRequest; answer: IpcResult<SpanCleanupEstimate> };
  'memory:getObservabilityStatus': { ask: undefined; answer: IpcResult<{ enabled: boolean }> };
  /** Counts from the next start on. */
  'memory:setObservabilityEnabled': {
    ask: { enabled: boolean };
    answer: IpcResult<{ success: true; restartRequired: true }>;
  };
}
