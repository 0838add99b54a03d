import { z } from 'zod';
import { messageOf } from '../errors';
import { MAX_EPISODES } from './episodes';
import { CUSTOM_GENRE_PLAYBOOK_ID, GENRE_PLAYBOOK_IDS } from './playbooks';
import { ADAPTATION_DECISIONS, SOURCE_MATERIAL_KINDS } from './shortDrama';

// A short drama made from a novel or a screenplay: the researcher proposes, the user decides, the series follows.

const filled = z.string().min(1);
const episodeCount = z.number().int().min(1).max(MAX_EPISODES);
const genrePlaybookId = z.enum(GENRE_PLAYBOOK_IDS);

const adaptationConflictSchema = z.strictObject({
  field: filled,
  current: z.string(),
  recommended: z.string(),
  reason: z.string().optional(),
});
export type AdaptationConflict = z.infer<typeof adaptationConflictSchema>;

export const adaptationProposalSchema = z
  .strictObject({
    episodeCount,
    genrePlaybookId,
    customGenre: filled.optional(),
    /** What is cut or merged, for the user to read. */
    cutSummary: filled,
    /** Where the proposal differs from the project's settings. */
    conflicts: z.array(adaptationConflictSchema),
    sourceKind: z.enum(SOURCE_MATERIAL_KINDS),
    hasMaterialChanges: z.boolean(),
  })
  .refine(
    (proposal) => proposal.genrePlaybookId !== CUSTOM_GENRE_PLAYBOOK_ID || proposal.customGenre?.trim(),
    {
      path: ['customGenre'],
      message: 'customGenre is required when genrePlaybookId is custom',
    },
  );
export type AdaptationProposal = z.infer<typeof adaptationProposalSchema>;

export const adaptationOverrideSchema = z.strictObject({
  episodeCount: episodeCount.optional(),
  genrePlaybookId: genrePlaybookId.optional(),
  customGenre: filled.optional(),
});
export type AdaptationOverride = z.infer<typeof adaptationOverrideSchema>;

const decision = z.enum(ADAPTATION_DECISIONS);

/** The user's answer. Its hash names the one proposal that the user saw. */
export const adaptationDecisionSchema = z.strictObject({
  decision,
  proposalHash: filled,
  override: adaptationOverrideSchema.optional(),
});
export type AdaptationResume = z.infer<typeof adaptationDecisionSchema>;

/** What the confirming tool gives back once the decision is applied. */
export const adaptationResultSchema = z.strictObject({
  ok: z.literal(true),
  decision,
  proposalHash: filled,
  projectId: filled,
  textsOfDroppedEpisodes: z.array(z.string()).optional(),
});

/** The block "adaptation-proposal" of research.md. */
export const ADAPTATION_PROPOSAL_FENCE_PATTERN = /```[^\S\n]*adaptation-proposal[^\S\n]*\n([\s\S]*?)\n```/gi;

/** Reads the proposal out of research.md, which must hold exactly one. */
export function parseAdaptationProposal(research: string): AdaptationProposal {
  const blocks = [...research.matchAll(ADAPTATION_PROPOSAL_FENCE_PATTERN)];
  if (blocks.length !== 1) {
    const found = `(found ${blocks.length})`;
    throw new Error(`research.md must contain exactly one \`\`\`adaptation-proposal fence ${found}`);
  }
  const body = blocks[0]?.[1]?.trim();
  if (!body) throw new Error('adaptation-proposal fence body is missing');
  return adaptationProposalSchema.parse(parseJson(body));
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new Error(`adaptation-proposal fence is not valid JSON: ${messageOf(error)}`);
  }
}

/** The proposal with the user's own values. A switch to a custom genre needs its name from one of the two. */
export function applyAdaptationOverride(
  proposal: AdaptationProposal,
  override: AdaptationOverride = {},
): AdaptationProposal {
  return adaptationProposalSchema.parse({ ...proposal, ...adaptationOverrideSchema.parse(override) });
}
