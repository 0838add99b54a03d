import { t } from '../../../language';

/** What is missing in the address of a feed, in the user's language. */
export function findAddressFault(address: string): string | undefined {
  if (!address) return t('inspiration.feedError.emptyUrl');
  return /^https?:\/\/[^/]/i.test(address) ? undefined : t('inspiration.feedError.noScheme');
}
