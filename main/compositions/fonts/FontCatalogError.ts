/**
 * Carries a fixed code beside the message, for callers to branch on.
 */
export class FontCatalogError extends Error {
  override readonly name = 'FontCatalogError';
  constructor(
    readonly code: 'NOT_FOUND' | 'DOWNLOAD_FAILED',
    message: string,
  ) {
    super(message);
  }
}
