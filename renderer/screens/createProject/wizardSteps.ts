/*
 * Decides which steps the wizard goes through and when each may be left. The list is worked out
 * anew from the project type and the wish to confirm the brief, so the step number and the count
 * follow the draft without any stored state. A number is turned into a step id by
 * resolveWizardStep, and isStepComplete then checks the draft for that id. The checks are pure and
 * only read the draft.
 */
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

/** What each type is asked after its episodes; where more steps follow, the last one stays. */
const DETAIL_STEPS: Record<ProjectType, WizardStepId[]> = {
  general: ['details'],
  science: ['details'],
  'info-feed': ['details', 'media'],
  'talking-head': ['details', 'media'],
  tvc: ['tvc-required', 'tvc-optional', 'media'],
  'viral-replicate': ['viral-replicate-vudezi', 'viral-replicate-details'],
  'short-drama': ['short-drama-details'],
};

function listWizardSteps(projectType: ProjectType = 'general', confirmsBrief = false): WizardStepId[] {
  // Before a type is chosen, the steps of 'general' stand in. 'tvc' gives five steps;
  // 'viral-replicate' gives four, or five with the confirmation.
  const steps: WizardStepId[] = ['type', 'series', ...DETAIL_STEPS[projectType]];
  return projectType === 'viral-replicate' && confirmsBrief ? [...steps, 'brief-confirm'] : steps;
}

/** The step of a number, counted from 1. */
export function resolveWizardStep(
  step: number,
  projectType?: ProjectType,
  confirmBriefBeforeGenerate?: boolean,
): WizardStepId {
  const steps = listWizardSteps(projectType, confirmBriefBeforeGenerate);
  // A number outside the list falls back to the last detail step: 'general' has three steps, so
  // step 4 is 'details' again. The assertion holds because no list in DETAIL_STEPS is empty.
  return steps[step - 1] ?? DETAIL_STEPS[projectType ?? 'general'].at(-1)!;
}

export function wizardStepCount(projectType?: ProjectType, confirmBriefBeforeGenerate?: boolean): number {
  return listWizardSteps(projectType, confirmBriefBeforeGenerate).length;
}

/** Whether a step has what it needs, so that the user may go on. */
export function isStepComplete(step: WizardStepId, draft: ProjectDraft): boolean {
  // There is no default on purpose of the types: under strict null checks, a new step id without a
  // case fails to compile.
  switch (step) {
    case 'type':
      return draft.projectType !== undefined;
    case 'series':
      return isSeriesStepValid(draft);
    case 'details':
      return isFilled(draft.topic);
    case 'tvc-required':
      return isTvcRequiredValid(draft);
    case 'viral-replicate-vudezi':
    case 'brief-confirm':
      return hasBreakdown(draft);
    case 'viral-replicate-details':
      return isFilled(draft.topic) && hasBreakdown(draft);
    case 'short-drama-details':
      return isShortDramaDetailsValid(draft);
    case 'tvc-optional':
    case 'media':
      return true;
  }
}

function isSeriesStepValid({ seriesMode, episodeCount }: ProjectDraft): boolean {
  // The episode count is looked at only for a series; a single film passes with any value in it.
  return seriesMode === 'single' || isValidEpisodeCount(episodeCount);
}

function isTvcRequiredValid(draft: ProjectDraft): boolean {
  return isFilled(draft.topic) && isFilled(draft.description) && hasAdvertisementBrief(draft);
}

function isShortDramaDetailsValid(draft: ProjectDraft): boolean {
  const { topic, logline, genrePlaybookId, customGenre, sourceMaterial } = draft;
  const hasGenre = genrePlaybookId !== 'custom' || isFilled(customGenre);
  // Source material may be absent, but once chosen it must carry a content field.
  const hasUsableSource = !sourceMaterial || 'content' in sourceMaterial;
  return isFilled(topic) && isFilled(logline) && hasGenre && hasUsableSource;
}

export function hasAdvertisementBrief({
  tvcGoal,
  tvcDuration,
  tvcTone,
  tvcCustomTone,
}: ProjectDraft): boolean {
  // A custom tone counts only with words of its own; for the others, having chosen is enough.
  const hasTone = tvcTone === 'custom' ? isFilled(tvcCustomTone) : tvcTone !== undefined;
  return tvcGoal !== undefined && tvcDuration !== undefined && hasTone;
}

export function hasBreakdown({ vudeziBrief, reportMarkdown }: ProjectDraft): boolean {
  // Needs both halves, since a run may leave a report in the draft before its brief arrives.
  return vudeziBrief !== undefined && isFilled(reportMarkdown);
}

function isFilled(text: string): boolean {
  // Text of nothing but spaces or line breaks counts as empty.
  return text.trim() !== '';
}
