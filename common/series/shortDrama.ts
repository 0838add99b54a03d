import { presentFields } from '../json';

export const SOURCE_MATERIAL_KINDS = ['novel', 'screenplay'] as const;
export type SourceMaterialKind = (typeof SOURCE_MATERIAL_KINDS)[number];

/** A novel or screenplay that a short drama is made from; its text lies in the project. */
export interface ShortDramaSourceMaterial {
  kind: SourceMaterialKind;
  fileName: string;
  /** Relative to the project folder. */
  relativePath: string;
  /** Counted in code points. */
  charCount: number;
}

export const ADAPTATION_DECISIONS = ['accept_recommended', 'keep_existing', 'apply_override'] as const;
export type AdaptationDecision = (typeof ADAPTATION_DECISIONS)[number];

/** Complete when hash, decision and time are all there; only then may the whole series be planned. */
export interface AdaptationDecisionReceipt {
  decision: AdaptationDecision;
  proposalHash: string;
  decidedAt: string;
  episodeCount?: number;
  genrePlaybookId?: string;
  genre?: string;
  /** Where in the project the texts of the episodes lie that the decision has dropped. */
  textsOfDroppedEpisodes?: string[];
}

export interface ShortDramaProfile {
  episodeCount: number;
  episodeDurationSec: number;
  platform: string;
  /** Display label of the genre. */
  genre: string;
  genrePlaybookId: string;
  logline: string;
  audience?: string;
  visualTone?: string;
  sourceMaterial?: ShortDramaSourceMaterial;
  adaptationDecision?: AdaptationDecisionReceipt;
}

/** Whether the user has yet to decide how the source material becomes a series. */
export function awaitsAdaptation(profile: Partial<ShortDramaProfile> | undefined): boolean {
  const { sourceMaterial, adaptationDecision: receipt } = profile ?? {};
  return Boolean(sourceMaterial) && !(receipt?.decision && receipt.proposalHash && receipt.decidedAt);
}

/** The profile of a new short drama, without a decision on its source material yet. */
export function buildShortDramaProfile(
  values: Omit<ShortDramaProfile, 'adaptationDecision'>,
): ShortDramaProfile {
  return presentFields<ShortDramaProfile>({
    episodeCount: values.episodeCount,
    episodeDurationSec: values.episodeDurationSec,
    platform: values.platform,
    genre: values.genre,
    genrePlaybookId: values.genrePlaybookId,
    logline: values.logline,
    audience: values.audience,
    visualTone: values.visualTone,
    sourceMaterial: values.sourceMaterial,
  });
}
