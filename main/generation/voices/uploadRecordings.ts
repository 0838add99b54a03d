import { OssService } from '../../account';
import { locateOrderedMedium, type MediaOrder } from '../../projects';
import { openGateway } from '../gateway/openGateway';

/** The addresses at which the gateway can read recordings: files are uploaded, in their order. */
export async function uploadRecordings(recordings: readonly string[], order: MediaOrder): Promise<string[]> {
  // Without a key nothing need be uploaded.
  await openGateway();
  const storage = new OssService();
  const addresses: string[] = [];
  for (const recording of recordings) {
    const isOnline = /^https?:\/\//i.test(recording);
    addresses.push(
      isOnline
        ? await storage.renewUrl(recording)
        : await storage.uploadFile(await locateOrderedMedium(recording, order)),
    );
  }
  return addresses;
}
