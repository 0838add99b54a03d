/*
 * Sends two requests over the bridge and turns what comes back into an Outcome, a flag with a
 * translated text. Rejected requests end in an Outcome as well, so a caller can show the text
 * without catching them.
 */
import type { ChatHistoryUpload } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { t } from '../../language';
import { dataOf } from '../../stores';

export interface Outcome {
  isGood: boolean;
  text: string;
}

/** Lets the monitoring report a failure that is none, to see whether it arrives. */
export async function sendTestException(): Promise<Outcome> {
  // A rejected call becomes undefined and so gets the same failure text as an answer without
  // success.
  const answer = await appBridge.rum.sendTestException().catch(() => undefined);
  const isGood = answer?.success === true;
  return { isGood, text: t(isGood ? 'about.armsTestSent' : 'about.armsTestFailed') };
}

export async function uploadChatHistory(): Promise<Outcome> {
  const fallback = t('about.upload.failed');
  try {
    const counts = dataOf(await appBridge.chat.uploadHistory(), fallback);
    // Skipped entries leave the result good, while a single errored one makes it bad; the counts
    // are told either way.
    return { isGood: counts.errored === 0, text: describeUpload(counts) };
  } catch (error) {
    return { isGood: false, text: messageOf(error, fallback) };
  }
}

/** "3 uploaded, 1 errored (4 total)" */
function describeUpload(upload: ChatHistoryUpload): string {
  const counts = (['uploaded', 'skipped', 'errored'] as const).filter((kind) => upload[kind] > 0);
  const pieces = (counts.length > 0 ? counts : (['uploaded'] as const)).map((kind) =>
    t(`about.upload.${kind}`, { count: upload[kind] }),
  );
  return pieces.join(t('about.upload.separator')) + t('about.upload.total', { count: upload.total });
}
