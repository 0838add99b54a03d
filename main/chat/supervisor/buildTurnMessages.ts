import { presentFields } from '../../../common/json';
import type { ProjectRecord } from '../../../common/project';
import type { InputMessage } from '../../../platform/agents';
import { buildProjectContextPrompt, getProjectContextFields } from '../../instructions';
import { getProjectDir } from '../../projects';
import { buildResumePrompt } from './buildResumePrompt';
import type { DelegationRun } from './delegation/DelegationRun';
import { buildMentionedAgentsHint, SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT } from './promptSections';
import type { SupervisorServices, SupervisorTurn } from './types';

/** The user's message, and before it what the orchestrator should know. The conversation so far is in its memory. */
export async function buildTurnMessages(
  services: SupervisorServices,
  turn: SupervisorTurn,
  project: ProjectRecord | null,
  run: DelegationRun,
): Promise<InputMessage[]> {
  const { projectId, message, activeSkills = [] } = turn;
  const { projectTopic, projectType, publishPlatform, tvcBrief, visualSpec } = turn;
  const resumePrompt = run.isWholeSeries
    ? undefined
    : await buildResumePrompt(projectId, message, run.episodeId);
  const sections = [
    buildProjectContextPrompt({
      ...getProjectContextFields(project, projectTopic),
      ...presentFields({ projectTopic, projectType, publishPlatform, tvcBrief, visualSpec }),
      projectId,
      projectRootDir: getProjectDir(projectId),
      autoApprove: project?.autoApprove === true,
      sourceMaterial: project?.shortDramaProfile?.sourceMaterial,
    }),
    resumePrompt?.text,
    buildMentionedAgentsHint(turn.mentionedAgentIds),
    activeSkills.length > 0 && (await services.describeActiveSkills?.(activeSkills)),
    await services.describeToolServers?.(),
    run.isResearchOnly && SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT,
  ];
  return [
    ...sections.flatMap((content) => (content ? [{ role: 'system' as const, content }] : [])),
    { role: 'user', content: message },
  ];
}
