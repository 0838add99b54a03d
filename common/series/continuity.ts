/** One finding of the continuity review. */
export interface ContinuityIssue {
  severity: 'error' | 'warning';
  category: 'dialogue' | 'character' | 'prompt' | 'location' | 'plot';
  /** Absent when the finding concerns the whole series. */
  episodeId?: string;
  /** The character or place, when it concerns one. */
  castId?: string;
  message: string;
  suggestedFix: string;
}

/** The content of continuity-issues.json, written anew by every review. */
export interface ContinuityReport {
  issues: ContinuityIssue[];
  /** What a human review of this genre should look at. */
  reviewFocus: string[];
  updatedAt: string;
}
