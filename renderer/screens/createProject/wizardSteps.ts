import type { ProjectType } from '../../../common/project';
import { isValidEpisodeCount } from '../../../common/series';
import type { ProjectDraft } from './ProjectDraft';

export type WizardStepId =
  | 'type'
  | 'series'
  | 'details'
  | 'media'
  | 'tvc-required'
  | 'tvc-optional'
  | 'viral-replicate-vudezi'
  | 'viral-replicate-details'
  | 'brief-confirm'
  | 'short-drama-details';

/** What each type is asked after its episodes. */
const DETAIL_STEPS: Record<ProjectType, WizardStepId[]> = {
  general: ['details'],
  science: ['details'],
  'info-feed': ['details', 'media'],
  'talking-head': ['details', 'media'],
  tvc: ['tvc-required', 'tvc-optional', 'media'],
  'viral-replicate': ['viral-replicate-vudezi', 'viral-replicate-details'],
  'short-drama': ['short-drama-details'],
};

/** All steps of a project's type, in order. */
export function listWizardSteps({
  projectType = 'general',
  confirmBriefBeforeGenerate,
}: Pick<ProjectDraft, 'projectType' | 'confirmBriefBeforeGenerate'>): WizardStepId[] {
  const confirmsBrief = projectType === 'viral-replicate' && confirmBriefBeforeGenerate;
  return [
    'type',
    'series',
    ...DETAIL_STEPS[projectType],
    ...(confirmsBrief ? ['brief-confirm' as const] : []),
  ];
}

/** Whether a step has what it needs, so that the user may go on. */
export function isStepComplete(step: WizardStepId, draft: ProjectDraft): boolean {
  switch (step) {
    case 'type':
      return draft.projectType !== undefined;
    case 'series':
      return draft.seriesMode === 'single' || isValidEpisodeCount(draft.episodeCount);
    case 'details':
      return isFilled(draft.topic);
    case 'tvc-required':
      return isFilled(draft.topic) && isFilled(draft.description) && hasAdvertisementBrief(draft);
    case 'viral-replicate-vudezi':
    case 'brief-confirm':
      return hasBreakdown(draft);
    case 'viral-replicate-details':
      return isFilled(draft.topic) && hasBreakdown(draft);
    case 'short-drama-details':
      return isFilled(draft.topic) && isFilled(draft.logline) && hasGenre(draft) && hasUsableSource(draft);
    case 'tvc-optional':
    case 'media':
      return true;
  }
}

export function hasAdvertisementBrief({
  tvcGoal,
  tvcDuration,
  tvcTone,
  tvcCustomTone,
}: ProjectDraft): boolean {
  const hasTone = tvcTone === 'custom' ? isFilled(tvcCustomTone) : tvcTone !== undefined;
  return tvcGoal !== undefined && tvcDuration !== undefined && hasTone;
}

export function hasBreakdown({ vudeziBrief, reportMarkdown }: ProjectDraft): boolean {
  return vudeziBrief !== undefined && isFilled(reportMarkdown);
}

function hasGenre({ genrePlaybookId, customGenre }: ProjectDraft): boolean {
  return genrePlaybookId !== 'custom' || isFilled(customGenre);
}

function hasUsableSource({ sourceMaterial }: ProjectDraft): boolean {
  return !sourceMaterial || 'content' in sourceMaterial;
}

function isFilled(text: string): boolean {
  return text.trim() !== '';
}
