/*
 * Words the counts of an upload: the kinds above zero, then the total.
 */
import type { ChatHistoryUpload } from '../../../bridge';
import type { t } from '../../language';

/** "3 uploaded, 1 errored (4 total)" */
export function describeUpload(upload: ChatHistoryUpload, translate: typeof t): string {
  const counts = (['uploaded', 'skipped', 'errored'] as const).filter((kind) => upload[kind] > 0);
  // With all three at zero, 'uploaded' stays in alone, so the text still says that 0 were
  // uploaded.
  const pieces = (counts.length > 0 ? counts : (['uploaded'] as const)).map((kind) =>
    translate(`about.upload.${kind}`, { count: upload[kind] }),
  );
  const total = translate('about.upload.total', { count: upload.total });
  return `${pieces.join(translate('about.upload.separator'))}${total}`;
}
