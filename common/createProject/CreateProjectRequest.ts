import type { VudeziBrief } from '../breakdown';
import type { ProjectRecord } from '../project';
import type { ShortDramaSourceMaterial } from '../series';

/** What the wizard, or an inspiration report, sends for a new project. */
export interface CreateProjectRequest
  extends Partial<
    Pick<
      ProjectRecord,
      | 'slug'
      | 'description'
      | 'projectType'
      | 'publishPlatform'
      | 'aspectRatio'
      | 'tvcGoal'
      | 'tvcDuration'
      | 'tvcAspectRatio'
      | 'tvcTone'
      | 'tvcCustomTone'
      | 'tvcSlogan'
      | 'tvcAudience'
      | 'tvcCompliance'
      | 'pipelineKind'
      | 'editingBackend'
      | 'seriesMode'
    >
  > {
  topic: string;
  episodeCount?: number;
  episodeTitles?: string[];
  shortDramaEpisodeCount?: number;
  shortDramaEpisodeDurationSec?: number;
  shortDramaPlatform?: string;
  shortDramaGenrePlaybookId?: string;
  /** The genre's name when the playbook is "custom". */
  shortDramaCustomGenre?: string;
  shortDramaLogline?: string;
  /** The novel or screenplay a short drama is made from. */
  sourceMaterial?: Pick<ShortDramaSourceMaterial, 'kind' | 'fileName'> & { content: string };
  /** Viral replication: ask the user before generating from the brief. */
  confirmBriefBeforeGenerate?: boolean;
  /** Body of topic.md in place of the title heading. */
  topicMarkdownBody?: string;
  /** Both required for viral replication. */
  vudeziBrief?: VudeziBrief;
  vudeziReportMarkdown?: string;
  /** A local video, copied into the project. */
  referenceVideoPath?: string;
}
