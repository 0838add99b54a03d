import type { Translate } from '../text';

/** The code of a failure that only signing in mends. */
export const SIGNED_OUT = 'SIGNED_OUT';

/** What the main process answers, and stores with a run, in fixed words: with the text for the user. */
const KNOWN: Readonly<Record<string, string>> = {
  'Not authenticated with Supabase. Please log in.': 'inspiration.failures.signedOut',
  'Request timed out. The Miniflux proxy may not be deployed or is unavailable.':
    'inspiration.failures.timedOut',
  'Feed already exists': 'inspiration.discover.alreadySubscribed',
  'No chat model configured. Please set chatModel in Settings.': 'inspiration.failures.noChatModel',
  'Chat completion API returned no content': 'inspiration.failures.noContent',
  'The run took longer than 10 minutes': 'inspiration.failures.tooLong',
  'Interrupted by app restart': 'inspiration.failures.interrupted',
  Cancelled: 'scheduledTasks.status.cancelled',
  'Task already running': 'inspiration.failures.alreadyRunning',
  'Task not found': 'inspiration.failures.taskGone',
  'Report not found': 'inspiration.failures.reportGone',
  'Select at least one category': 'inspiration.failures.noCategories',
  'Select at least one feed': 'inspiration.failures.noFeeds',
  'Lookback value must be at least 1': 'inspiration.failures.lookback',
};

/** Behind the names of the request stands what the gateway said, with its status. */
const MODEL_REFUSED = /^Chat completion request failed.*?\((HTTP \d+)\)(.*)$/s;

/** The failure of a feed, a schedule or one of its runs in the user's language. */
export function explainFeedError(error: string, translate: Translate): string {
  const known = Object.hasOwn(KNOWN, error) ? KNOWN[error] : undefined;
  if (known) return translate(known);
  const [, status, reason = ''] = MODEL_REFUSED.exec(error) ?? [];
  return status ? translate('inspiration.failures.modelRefused', { reason: status + reason }) : error;
}
