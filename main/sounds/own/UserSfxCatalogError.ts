/** Callers tell these failures apart by their code. */
export class UserSfxCatalogError extends Error {
  override readonly name = 'UserSfxCatalogError';

  constructor(
    readonly code: 'INVALID_SOURCE' | 'ALREADY_IMPORTED' | 'COPY_FAILED' | 'NOT_FOUND',
    message: string,
    /** The sound that the library holds already. */
    readonly existingEntryId?: string,
  ) {
    super(message);
  }
}
