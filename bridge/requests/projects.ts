import type { CreateProjectRequest } from '../../common/createProject';
import type { StageDocument, StageDocumentStatus } from '../../common/pipeline';
import type {
  CompositionMigrationReport,
  CompositionMigrationScopeEntry,
  NamedPlace,
  PlaceFields,
  ProjectRecord,
} from '../../common/project';
import type {
  VisualSpec,
  VisualSpecGalleryEntry,
  VisualSpecPatch,
  VisualSpecSource,
} from '../../common/visualSpec';
import type { IpcFlat, IpcResult } from '../envelope';

/** How far the steps of a project's record are. */
export interface PipelineProgress {
  currentStep: string;
  totalSteps: number;
  status: string;
  progress: number;
  steps: unknown[];
}

export interface StageDocumentEntry {
  stageId: string;
  stageName: string;
  status: StageDocumentStatus;
  source: string;
  updatedAt: string;
  /** The first 200 characters. */
  contentPreview: string;
  path: string;
}

export interface ProjectRequests {
  'project:create': { ask: CreateProjectRequest; answer: IpcResult<ProjectRecord> };
  /** Newest first. */
  'project:list': { ask: undefined; answer: IpcResult<ProjectRecord[]> };
  /** The record alone, without opening the project. */
  'project:read': { ask: { projectId: string }; answer: IpcResult<ProjectRecord> };
  'project:open': {
    ask: { projectId: string };
    /** The warning says why an old composition stays as it is on this machine. */
    answer: IpcResult<ProjectRecord & { migrationWarning?: string }>;
  };
  /** Without `permanent` the folder stays and is marked as deleted. */
  'project:delete': {
    ask: { id?: string; projectId?: string; permanent?: boolean };
    /** `warning` says why some files of a project that is gone are still there. */
    answer: IpcResult<{ projectId: string; warning?: string }>;
  };
  'project:update': {
    ask: { id?: string; projectId: string; updates: Partial<ProjectRecord> };
    answer: IpcResult<ProjectRecord>;
  };
  /** The whole report, or with `scopeKey` its one entry; null when there is none. */
  'project:getMigrationStatus': {
    ask: { projectId: string; scopeKey?: string };
    answer: IpcResult<CompositionMigrationReport | CompositionMigrationScopeEntry | null>;
  };

  'visual-spec:read': { ask: { projectId: string }; answer: IpcResult<VisualSpec> };
  'visual-spec:patch': {
    ask: { projectId: string; patch: VisualSpecPatch; source?: VisualSpecSource };
    answer: IpcResult<VisualSpec>;
  };

  /** Every style once, with its sample pictures, then example anchors; all project types without one. */
  'visualSpecGallery:list': {
    ask: { projectType?: string } | undefined;
    answer: IpcFlat<{ entries: VisualSpecGalleryEntry[] }>;
  };
  /** How many entries were copied from the hosted backend. */
  'visualSpecGallery:sync': { ask: undefined; answer: IpcFlat<{ count: number }> };

  'pipeline:getStageDocument': {
    ask: PlaceFields & { stageId: string };
    answer: IpcResult<StageDocument | null>;
  };
  'pipeline:saveStageDocument': {
    ask: PlaceFields & {
      stageId: string;
      /** Without it the text stays as it is. */
      content?: string;
      mode?: 'append' | 'replace';
      source?: string;
      /** The path of a picture. Without it the document keeps the one it has; an empty one takes it away. */
      coverImage?: string;
    };
    answer: IpcResult<{ stageId: string }>;
  };
  /** Of an episode: what it has written itself and what the series shares. */
  'pipeline:listStageDocuments': {
    ask: NamedPlace;
    answer: IpcResult<StageDocumentEntry[]>;
  };
  'pipeline:markStageStale': {
    ask: PlaceFields & { stageId: string };
    answer: IpcResult<{ stageId: string }>;
  };
  'pipeline:markDownstreamStale': {
    ask: PlaceFields & { fromStageId: string };
    answer: IpcResult<{ markedStale: string[] }>;
  };
  /** Always idle: workflows have taken the pipeline's place. */
  'pipeline:getStatus': {
    ask: unknown;
    answer: IpcResult<PipelineProgress>;
  };
  'pipeline:start': { ask: unknown; answer: IpcResult };
  'pipeline:pause': { ask: unknown; answer: IpcResult };
  'pipeline:resume': { ask: unknown; answer: IpcResult };
  'pipeline:cancel': { ask: unknown; answer: IpcResult };
  'pipeline:runStep': { ask: unknown; answer: IpcResult };
}
