import { locateOrderedMedium, type MediaOrder } from '../../projects';

/**
 * Uploads the project files among the addresses, one after the other and each once. Answers their new addresses by the
 * stored ones.
 */
export async function uploadAssets(
  order: MediaOrder,
  addresses: readonly (string | null | undefined)[],
  upload: (file: string) => Promise<string>,
  signal: AbortSignal,
): Promise<ReadonlyMap<string, string>> {
  const uploads = new Map<string, string>();
  for (const address of new Set(addresses)) {
    if (!address?.startsWith('asset://')) continue;
    signal.throwIfAborted();
    uploads.set(address, await upload(await locateOrderedMedium(address, order)));
  }
  return uploads;
}
