/*
 * Checks a film's timeline and throws at the first rule it breaks: retake mode, then nothing to
 * generate from, then a pipe in a segment prompt. The error carries a code to branch on beside its
 * English message. The pipe lookup returns the segment it found, so it also serves without a
 * throw.
 */
import type { DirectorMainSegment, LtxDirectorTimeline } from './timeline';

export type DirectorGenerateErrorCode =
  'ltxDirector.retakeMode' | 'ltxDirector.needPromptOrSegment' | 'ltxDirector.promptContainsPipe';

export class DirectorGenerateValidationError extends Error {
  override name = 'DirectorGenerateValidationError';

  constructor(
    readonly code: DirectorGenerateErrorCode,
    message: string,
  ) {
    super(message);
  }
}

/** Raises the first reason why this film cannot be made. */
export function validateLtxDirectorRequest(
  timeline: Pick<LtxDirectorTimeline, 'retakeMode' | 'segments' | 'global_prompt'>,
): void {
  if (timeline.retakeMode === true) {
    throw new DirectorGenerateValidationError(
      'ltxDirector.retakeMode',
      'ltxDirector retakeMode is not supported in v1; clear retake before generate',
    );
  }
  // One segment is enough, even with an empty prompt; without segments, a global_prompt of mere
  // spaces counts as empty.
  if (timeline.segments.length === 0 && !timeline.global_prompt.trim()) {
    throw new DirectorGenerateValidationError(
      'ltxDirector.needPromptOrSegment',
      'ltxDirector generate requires segments or a non-empty global_prompt',
    );
  }
  // Looks at segment prompts only; a pipe in global_prompt does not stop the film.
  if (findSegmentWithPipe(timeline)) {
    throw new DirectorGenerateValidationError(
      'ltxDirector.promptContainsPipe',
      'ltxDirector segment prompts must not contain "|" (reserved as local_prompts delimiter)',
    );
  }
}

export function findSegmentWithPipe({
  segments,
}: Pick<LtxDirectorTimeline, 'segments'>): DirectorMainSegment | undefined {
  return segments.find(({ prompt }) => containsPipe(prompt));
}

/** The remote workflow gets the prompts of all segments in one text, with this character between them. */
export function containsPipe(prompt: string): boolean {
  return prompt.includes('|');
}
