/**
 * Gives the studio's checks one error type with a code to branch on; when no message is passed,
 * the code serves as the message.
 */
export type QuorvelStudioErrorCode =
  | 'EMPTY_PROMPT'
  | 'MISSING_SOURCE'
  | 'WRONG_SOURCE_KIND'
  | 'MISSING_IMAGES'
  | 'MISSING_REFERENCE_VIDEO'
  | 'SPARSE_IMAGE_SLOTS'
  | 'TOO_MANY_REFERENCE_IMAGES'
  | 'INVALID_SOURCE_SEGMENTS'
  | 'NO_ENABLED_SOURCE_SEGMENTS'
  | 'SOURCE_SEGMENT_TOO_LONG';

export class QuorvelStudioValidationError extends Error {
  override name = 'QuorvelStudioValidationError';

  constructor(
    readonly code: QuorvelStudioErrorCode,
    message: string = code,
  ) {
    super(message);
  }
}
