/*
 * Pauses a run until the user has decided on a stored proposal for new project settings. The first
 * call carries no resume data and suspends with the proposal and its hash; the resumed call checks
 * the answer and applies it under the hash it brings back. An answer that does not parse, or that
 * fails to apply, leads to the same suspension with the error added.
 */
import { z } from 'zod';
import { messageOf } from '../../common/errors';
import { adaptationDecisionSchema, adaptationResultSchema } from '../../common/series/adaptation';
import { resolveGenreLabel } from '../../common/series/playbooks';
import { type AgentTool, defineTool, type ToolContext } from '../../platform/agents';
import type { WorkspaceFiles } from '../projects';
import { applyAdaptationDecision, losesWork, readAdaptationProposal } from '../series';
import { resolveToolProjectId } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

const inputSchema = z.object({
  projectId: z.string().optional(),
  message: z.string().optional(),
  reason: z.string().optional(),
});

/** Asks the user about the researcher's proposal, and asks again until the answer could be applied. */
export function createConfirmShortDramaAdaptationTool(files: WorkspaceFiles): AgentTool {
  return defineTool({
    id: TOOL_IDS.confirmShortDramaAdaptation,
    description:
      'Pause for structured confirmation when short-drama source-material research proposes setting changes (episode count / genre). Resume with decision + proposalHash; on stale/apply failure, re-suspend.',
    inputSchema,
    outputSchema: adaptationResultSchema,
    suspendSchema: z.object({
      message: z.string(),
      reason: z.string().optional(),
      proposalHash: z.string(),
      cutSummary: z.string().optional(),
      episodeCount: z.number().optional(),
      genrePlaybookId: z.string().optional(),
      genre: z.string().optional(),
      losesWork: z.boolean().optional(),
      error: z.string().optional(),
    }),
    resumeSchema: adaptationDecisionSchema,
    async execute(input, context) {
      // Outside the try: without a project id there is no proposal to ask about, so this throws
      // instead of suspending.
      const projectId = resolveToolProjectId(input.projectId, context);
      const { resumeData } = context.agent;
      if (resumeData === undefined) return ask(projectId, input, context);
      const answer = adaptationDecisionSchema.safeParse(resumeData);
      if (!answer.success) {
        return ask(projectId, input, context, `resume schema invalid: ${z.prettifyError(answer.error)}`);
      }
      try {
        const { decision, proposalHash: expected, override } = answer.data;
        // The hash is the one in the answer, not one read anew here, so a proposal that has
        // changed since the question can be told apart.
        const applied = await applyAdaptationDecision(projectId, decision, expected, override, files);
        const { project, proposalHash } = applied;
        const { textsOfDroppedEpisodes } = project.shortDramaProfile?.adaptationDecision ?? {};
        return {
          ok: true as const,
          decision,
          proposalHash,
          projectId,
          ...(textsOfDroppedEpisodes && { textsOfDroppedEpisodes }),
        };
      } catch (error) {
        // A failure of this second question, such as an unreadable proposal, is not caught here
        // and ends the call.
        return ask(projectId, input, context, messageOf(error, 'apply failed'));
      }
    },
  });
}

/** What the run answers after it is resumed counts, not what this returns. */
async function ask(
  projectId: string,
  input: z.infer<typeof inputSchema>,
  { agent }: ToolContext,
  error?: string,
): Promise<never> {
  // Read again for each question, so that a repeated one shows the proposal as it is now, with the
  // hash that belongs to it.
  const { proposal, proposalHash } = await readAdaptationProposal(projectId);
  // A message of blanks becomes '' and, through `||`, gives way to the default text. After an
  // error "apply failed" the user then reads that, an empty line and the default request.
  const message = input.message?.trim();
  return (await agent.suspend({
    message: error
      ? `${error}\n\n${message || '请基于最新 proposal 重新确认。'}`
      : message || '源材料分析建议调整集数/题材，请确认后继续策划。',
    reason: input.reason?.trim() || '短剧改编设定确认',
    proposalHash,
    cutSummary: proposal.cutSummary,
    episodeCount: proposal.episodeCount,
    genrePlaybookId: proposal.genrePlaybookId,
    genre: resolveGenreLabel(proposal.genrePlaybookId, proposal.customGenre),
    losesWork: await losesWork(projectId, proposal.episodeCount),
    ...(error && { error }),
  })) as never;
}
