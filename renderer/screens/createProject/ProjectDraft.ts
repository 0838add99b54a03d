import { type VudeziBrief, vudeziBriefAspectRatio } from '../../../common/breakdown';
import {
  defaultEpisodeCount,
  defaultSeriesMode,
  type ShortDramaEpisodeDuration,
  type ShortDramaGenre,
  type ShortDramaPlatform,
  type TvcAspectRatio,
  type TvcDuration,
  type TvcGoal,
  type TvcTone,
} from '../../../common/createProject';
import type { ProjectType } from '../../../common/project';
import type { SeriesMode, SourceMaterialKind } from '../../../common/series';
import { type AspectRatio, defaultAspectRatioForProjectType } from '../../../common/visualSpec';

/** A picked novel or screenplay, or why it cannot be taken. */
export type SourceMaterial =
  | { fileName: string; kind: SourceMaterialKind; content: string }
  | { fileName: string; kind?: SourceMaterialKind; problem: SourceMaterialProblem };
export type SourceMaterialProblem = 'invalidExtension' | 'invalidUtf8' | 'empty' | 'tooLong';

/** All that the wizard has been told. Only what belongs to the chosen type is sent. */
export interface ProjectDraft {
  projectType?: ProjectType;
  topic: string;
  description: string;
  publishPlatforms: string[];
  /** Of projects whose type asks for no other: upright, where the settings have such a default resolution. */
  usualRatio: '16:9' | '9:16';
  aspectRatio: AspectRatio;
  /** Who chose the ratio: a breakdown never overrides the user, and sets it only once. */
  ratioFrom: 'type' | 'brief' | 'user';

  seriesMode: SeriesMode;
  /** As typed, so it may be more than a series can have. */
  episodeCount: number;
  /** By position; holds on to titles beyond the count, which may be on its way to another number. */
  episodeTitles: string[];

  productFiles: File[];
  personPhoto?: File;
  talkingHeadProductPhoto?: File;

  tvcGoal?: TvcGoal;
  tvcDuration?: TvcDuration;
  tvcAspectRatio: TvcAspectRatio;
  tvcTone?: TvcTone;
  tvcCustomTone: string;
  tvcSlogan: string;
  tvcAudience: string;
  tvcProductFiles: File[];
  tvcLogoFile?: File;
  tvcStyleRefFiles: File[];

  logline: string;
  genrePlaybookId: ShortDramaGenre;
  customGenre: string;
  episodeDurationSec: ShortDramaEpisodeDuration;
  platform: ShortDramaPlatform;
  sourceMaterial?: SourceMaterial;

  videoPath?: string;
  vudeziBrief?: VudeziBrief;
  reportMarkdown: string;
  confirmBriefBeforeGenerate: boolean;
  /** Whether the brief's suggestions for a better film are followed. */
  adoptOptimizations: boolean;
}

export const EMPTY_DRAFT: ProjectDraft = {
  topic: '',
  description: '',
  publishPlatforms: [],
  usualRatio: '16:9',
  aspectRatio: '16:9',
  ratioFrom: 'type',
  seriesMode: 'single',
  episodeCount: 3,
  episodeTitles: [],
  productFiles: [],
  tvcAspectRatio: '16:9',
  tvcCustomTone: '',
  tvcSlogan: '',
  tvcAudience: '',
  tvcProductFiles: [],
  tvcStyleRefFiles: [],
  logline: '',
  genrePlaybookId: 'urban-romance',
  customGenre: '',
  episodeDurationSec: 90,
  platform: 'douyin',
  reportMarkdown: '',
  confirmBriefBeforeGenerate: false,
  adoptOptimizations: true,
};

/** As the wizard begins, with the default resolution of the settings. */
export function beginDraft(defaultResolution?: string): ProjectDraft {
  const usualRatio = defaultResolution === '1080x1920' ? '9:16' : '16:9';
  return { ...EMPTY_DRAFT, usualRatio, aspectRatio: usualRatio, tvcAspectRatio: usualRatio };
}

export function withChanges(draft: ProjectDraft, changes: Partial<ProjectDraft>): ProjectDraft {
  const next = { ...draft, ...changes };
  const isOtherVideo = 'videoPath' in changes && changes.videoPath !== draft.videoPath;
  const hasLostBrief = 'vudeziBrief' in changes && !changes.vudeziBrief;
  return withBriefRatio(isOtherVideo || hasLostBrief ? { ...next, ratioFrom: 'type' } : next);
}

/** Each choice of a type, even of the same, starts its episodes afresh; everything else typed so far stays. */
export function withProjectType(draft: ProjectDraft, projectType: ProjectType): ProjectDraft {
  const next: ProjectDraft = {
    ...draft,
    projectType,
    seriesMode: defaultSeriesMode(projectType),
    episodeCount: defaultEpisodeCount(projectType),
    episodeTitles: [],
    sourceMaterial: undefined,
  };
  // An advertisement has a ratio of its own.
  if (projectType === draft.projectType || projectType === 'tvc') return next;
  const ofType = defaultAspectRatioForProjectType(projectType);
  const aspectRatio = ofType === '16:9' ? draft.usualRatio : ofType;
  return withBriefRatio({ ...next, aspectRatio, ratioFrom: 'type' });
}

export function withAdopted(brief: VudeziBrief, adopted: boolean): VudeziBrief {
  const optimizations = brief.optimizations.map((optimization) => ({ ...optimization, adopted }));
  return { ...brief, optimizations };
}

function withBriefRatio(draft: ProjectDraft): ProjectDraft {
  const { projectType, vudeziBrief, ratioFrom } = draft;
  if (projectType !== 'viral-replicate' || !vudeziBrief || ratioFrom !== 'type') return draft;
  return { ...draft, aspectRatio: vudeziBriefAspectRatio(vudeziBrief), ratioFrom: 'brief' };
}

/** Whether the user would lose something with the draft. */
export function hasOwnWork(draft: ProjectDraft): boolean {
  const texts = [
    draft.topic,
    draft.description,
    draft.logline,
    draft.customGenre,
    draft.tvcCustomTone,
    draft.tvcSlogan,
    draft.tvcAudience,
    ...draft.episodeTitles,
  ];
  const files = [
    draft.personPhoto,
    draft.talkingHeadProductPhoto,
    draft.tvcLogoFile,
    draft.sourceMaterial,
    draft.vudeziBrief,
    ...draft.productFiles,
    ...draft.tvcProductFiles,
    ...draft.tvcStyleRefFiles,
  ];
  return texts.some((text) => text?.trim()) || files.some(Boolean);
}
