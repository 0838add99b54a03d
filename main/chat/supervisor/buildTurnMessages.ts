import { presentFields } from '../../../common/json';
import type { ProjectRecord } from '../../../common/project';
import type { InputMessage } from '../../../platform/agents';
import { buildProjectContextPrompt, describeEpisode, getProjectContextFields } from '../../instructions';
import { describePersona } from '../../personas';
import { getProjectDir } from '../../projects';
import { describeCast } from '../../series';
import { buildResumePrompt } from './buildResumePrompt';
import type { DelegationRun } from './delegation/DelegationRun';
import { describeFilm } from './describeFilm';
import { describeFinished } from './describeFinished';
import { describePictures } from './describePictures';
import { describePlanChanges } from './planOrigins';
import { buildMentionedAgentsHint, SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT } from './promptSections';
import type { SupervisorServices, SupervisorTurn } from './types';

/** Begins the note on how the project stands. It comes as a message, behind the conversation. */
const STATE_NOTE = '[系统状态]';
/** On its way to the model the user's message joins the note. */
const STATE_END = '[系统状态完，下面是用户的消息]';

export function isStateNote(content: string): boolean {
  return content.startsWith(STATE_NOTE);
}

/**
 * The user's message, and before it what the orchestrator should know. The conversation so far is in its memory and comes
 * in between: what changes from turn to turn stands behind it, because services charge less for what begins as before.
 */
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
    : await buildResumePrompt(projectId, message, run.episodeId, {
        hasAnswered: await hasAnswered(services, turn),
      });
  const sections = [
    buildProjectContextPrompt({
      ...getProjectContextFields(project, projectTopic),
      ...presentFields({ projectTopic, projectType, publishPlatform, tvcBrief, visualSpec }),
      projectId,
      projectRootDir: getProjectDir(projectId),
      personaContext: describePersona(),
      autoApprove: project?.autoApprove === true,
    }),
    activeSkills.length > 0 && (await services.describeActiveSkills?.(activeSkills)),
    await services.describeToolServers?.(),
  ];
  const pictures = await describePictures(projectId);
  const state = [
    run.episodeId && describeEpisode(run.episodeId, project),
    await describeCast(projectId, { isBrief: true }).catch(() => undefined),
    pictures && `${pictures}\n用户的话看不出指哪一个时，先问他。`,
    await describeFinished(projectId, run.episodeId),
    !run.isWholeSeries && (await describeFilm(run).catch(() => undefined)),
    resumePrompt?.text,
    !run.isWholeSeries && (await describePlanChanges(projectId, run.episodeId).catch(() => undefined)),
    buildMentionedAgentsHint(turn.mentionedAgentIds),
    turn.openQuestion && describeLateMessage(turn.openQuestion),
    run.isResearchOnly && SUPPLEMENTAL_BROWSER_RESEARCH_PROMPT,
  ].flatMap((text) => text || []);
  // A canvas may come from a stranger: nothing that is written there ends the note and speaks for the user.
  const note = [STATE_NOTE, state.join('\n').replaceAll(STATE_END, ''), STATE_END].join('\n');
  return [
    ...sections.flatMap((content) => (content ? [{ role: 'system' as const, content }] : [])),
    ...(state.length > 0 ? [{ role: 'user' as const, content: note }] : []),
    { role: 'user', content: message },
  ];
}

/** Whether the talk holds a finished reply before the one that is to be written. */
async function hasAnswered({ chat }: SupervisorServices, turn: SupervisorTurn): Promise<boolean> {
  const { projectId, stageId, assistantMessageId } = turn;
  const histories = await chat.sessions.getProjectHistories(projectId, [stageId], { newest: 4 });
  return (histories[stageId] ?? []).some(
    ({ role, id, content, parts = [] }) =>
      role === 'assistant' &&
      id !== assistantMessageId &&
      content &&
      parts.every(({ type }) => type !== 'error'),
  );
}

/** "Yes" to one question must not pass for a yes to the next. */
function describeLateMessage(question: string): string {
  return [
    '用户的消息写在你上一次答复说完之前，当时你在问他：',
    question.replace(/^/gm, '> '),
    '它若是回答，答的是这里的问题，不是你后来问的；看不出是哪一个时，再问他。',
  ].join('\n');
}
