/** A sound did not get into a project; callers tell the reasons apart by their code. */
export class SfxCatalogMaterializeError extends Error {
  override readonly name = 'SfxCatalogMaterializeError';

  constructor(
    readonly code: 'NOT_FOUND' | 'ALREADY_EXISTS' | 'DOWNLOAD_FAILED',
    message: string,
  ) {
    super(message);
  }
}
