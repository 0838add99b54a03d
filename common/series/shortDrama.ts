/** A novel or screenplay that a short drama is made from; its text lies in the project. */
export interface ShortDramaSourceMaterial {
  kind: 'novel' | 'screenplay';
  fileName: string;
  /** Relative to the project folder. */
  relativePath: string;
  /** Counted in code points. */
  charCount: number;
}

export type AdaptationDecision = 'accept_recommended' | 'keep_existing' | 'apply_override';

/** Complete when hash, decision and time are all there; only then may the whole series be planned. */
export interface AdaptationDecisionReceipt {
  decision: AdaptationDecision;
  proposalHash: string;
  decidedAt: string;
  episodeCount?: number;
  genrePlaybookId?: string;
  genre?: string;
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
