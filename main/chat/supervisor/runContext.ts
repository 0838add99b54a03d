import { randomUUID } from 'node:crypto';
import { toSubAgentKey } from '../../../common/pipeline';
import { episodeOf, type ProjectRecord, placeAtWork } from '../../../common/project';
import { awaitsAdaptation, isSeriesWorkspace } from '../../../common/series';
import { RequestContext } from '../../../platform/agents';
import { isSupplementalBrowserResearchRequest, isWholeSeriesRequest } from './runIntent';
import type { SupervisorTurn } from './types';

// What a run is about. Tools read it, and it comes back with a run that goes on in another process, so all of it is text.

const WHOLE_SERIES = 'series';
const RESEARCH_INTENT = 'supplemental-browser-research';

/** Decides once what the run works on; what the user opens or changes later is not its business. */
export function createRunContext(turn: SupervisorTurn, project: ProjectRecord | null): RequestContext {
  const { projectId, stageId, message } = turn;
  const isWholeSeries = plansWholeSeries(project, turn.continues ?? message);
  const place = project && !isWholeSeries ? placeAtWork(project, turn.episodeId) : undefined;
  const entries = {
    projectId,
    stageId,
    planExecutionId: randomUUID(),
    episodeId: episodeOf(place),
    planScope: isWholeSeries ? WHOLE_SERIES : undefined,
    composerModel: turn.model?.trim() || project?.chatModel?.trim(),
    userIntent: isSupplementalBrowserResearchRequest(message) ? RESEARCH_INTENT : undefined,
    userMessage: turn.continues ?? message,
    mentionedAgents: turn.mentionedAgentIds?.join(' '),
  };
  return new RequestContext(Object.entries(entries).filter(([, value]) => value));
}

/** A short drama is planned as a whole when the user says so, and before its source material is adapted. */
export function plansWholeSeries(project: ProjectRecord | null, message: string): boolean {
  if (project?.projectType !== 'short-drama' || !isSeriesWorkspace(project)) return false;
  return isWholeSeriesRequest(message) || awaitsAdaptation(project.shortDramaProfile);
}

export function readRunContext(context: RequestContext) {
  const message = context.text('userMessage') ?? '';
  const mentioned = context.text('mentionedAgents')?.split(' ') ?? [];
  const inMessage = [...message.matchAll(/@([\w-]+)/g)].map(([, id = '']) => id);
  return {
    planExecutionId: context.text('planExecutionId') ?? randomUUID(),
    userMessage: message,
    episodeId: context.text('episodeId'),
    composerModel: context.text('composerModel'),
    isWholeSeries: context.text('planScope') === WHOLE_SERIES,
    isResearchOnly: context.text('userIntent') === RESEARCH_INTENT,
    mentionedAgents: new Set([...mentioned, ...inMessage].map(toSubAgentKey)),
  };
}
