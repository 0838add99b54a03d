/*
 * Turns the wizard's draft into the request for a new project, leaving out what the chosen type
 * doesn't use. Shared fields are joined by those `typeFields` picks for the type, and episode
 * fields follow only when the series mode is 'multi'. The picked pictures and other `File` objects
 * of the draft are not part of the result.
 */
import type { CreateProjectRequest } from '../../../common/createProject';
import type { ProjectDraft } from './ProjectDraft';
import { hasAdvertisementBrief, hasBreakdown } from './wizardSteps';

/** What the main process is told of a draft. */
export function buildCreateProjectRequest(draft: ProjectDraft): CreateProjectRequest {
  const { projectType, publishPlatforms, seriesMode } = draft;
  return {
    topic: draft.topic.trim(),
    description: trimmedOrNothing(draft.description),
    projectType,
    ...(publishPlatforms.length > 0 && { publishPlatform: publishPlatforms }),
    ...typeFields(draft),
    seriesMode,
    ...(seriesMode === 'multi' && episodeFields(draft)),
    pipelineKind: 'video',
  };
}

function typeFields(draft: ProjectDraft): Partial<CreateProjectRequest> {
  if (draft.projectType === 'short-drama') return buildShortDramaRequestFields(draft);
  // An advertisement without its brief adds nothing here, not even a ratio.
  if (draft.projectType === 'tvc') return hasAdvertisementBrief(draft) ? advertisementFields(draft) : {};
  const { aspectRatio, vudeziBrief, reportMarkdown, videoPath, confirmBriefBeforeGenerate } = draft;
  // Without a breakdown, this type sends just the ratio, as the remaining types do.
  if (draft.projectType !== 'viral-replicate' || !hasBreakdown(draft)) return { aspectRatio };
  return {
    vudeziBrief,
    vudeziReportMarkdown: reportMarkdown,
    referenceVideoPath: videoPath,
    confirmBriefBeforeGenerate,
    aspectRatio,
  };
}

function advertisementFields(draft: ProjectDraft): Partial<CreateProjectRequest> {
  const { tvcGoal, tvcDuration, tvcAspectRatio, tvcTone } = draft;
  // The draft keeps a custom tone after another is chosen, so its text counts only while 'custom'
  // is selected.
  return {
    tvcGoal,
    tvcDuration,
    tvcAspectRatio,
    tvcTone,
    tvcCustomTone: tvcTone === 'custom' ? draft.tvcCustomTone.trim() : undefined,
    tvcSlogan: trimmedOrNothing(draft.tvcSlogan),
    tvcAudience: trimmedOrNothing(draft.tvcAudience),
  };
}

function buildShortDramaRequestFields(draft: ProjectDraft): Partial<CreateProjectRequest> {
  const { genrePlaybookId, sourceMaterial } = draft;
  // The ratio is fixed here, whatever the draft holds. Source material that was refused has a
  // `problem` instead of `content` and is left out.
  return {
    aspectRatio: '9:16',
    shortDramaGenrePlaybookId: genrePlaybookId,
    shortDramaLogline: draft.logline.trim(),
    shortDramaEpisodeDurationSec: draft.episodeDurationSec,
    shortDramaPlatform: draft.platform,
    ...(genrePlaybookId === 'custom' && { shortDramaCustomGenre: draft.customGenre.trim() }),
    ...(sourceMaterial && 'content' in sourceMaterial && { sourceMaterial }),
  };
}

function episodeFields({ episodeCount, episodeTitles }: ProjectDraft): Partial<CreateProjectRequest> {
  // Fits the titles to the count: 3 episodes with only 'A' typed give 'A', '', '', and titles
  // beyond the count are dropped. If all are blank, none are sent.
  const titles = Array.from({ length: episodeCount }, (_, at) => episodeTitles[at] ?? '');
  return { episodeCount, ...(titles.some((title) => title.trim()) && { episodeTitles: titles }) };
}

function trimmedOrNothing(text: string): string | undefined {
  return text.trim() || undefined;
}
