import type { EpisodeSummary, SeriesMode, ShortDramaProfile } from '../series';
import type { ProjectType } from './projectType';

export type PipelineKind = 'video' | 'article' | 'free';

export const DEFAULT_EDITING_BACKEND = 'zeravurarus' as const;

/** The content of project.json. A field without a value is absent, never null. */
export interface ProjectRecord {
  id: string;
  slug: string;
  topic: string;
  description?: string;
  projectType: ProjectType;
  publishPlatform?: string[];
  aspectRatio?: string;
  tvcGoal?: string;
  tvcDuration?: string;
  tvcAspectRatio?: string;
  tvcTone?: string;
  tvcCustomTone?: string;
  tvcSlogan?: string;
  tvcAudience?: string;
  tvcCompliance?: string[];
  pipelineKind?: PipelineKind;
  createdAt: string;
  updatedAt: string;
  currentStep: string;
  status: string;
  pipeline: unknown[];
  editingBackend?: { default: string };
  seriesMode?: SeriesMode;
  episodes?: EpisodeSummary[];
  activeEpisodeId?: string;
  shortDramaProfile?: ShortDramaProfile;
  visualSpecAspectRatio?: string;
  chatModel?: string;
  autoApprove?: boolean;
  /** Older field, read once by the migration of plan documents. */
  selectedScriptVersions?: string[];
}
