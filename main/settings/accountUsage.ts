import type { AccountUsage } from '../../common/account';
import { supabaseAuthService } from '../account';
import { formatEdgeFunctionError } from '../remote';

const ACCOUNT_USAGE_CACHE_MS = 60_000;

let cached: { usage: AccountUsage; time: number } | undefined;
let era = 0;

/** The next account must not see the figures of the one before, even when they arrive late. */
function forgetUsage(): void {
  era++;
  cached = undefined;
}

/** What the signed-in account used lately. One answer serves for a minute, whatever number of days is asked for. */
export async function fetchAccountUsage(days = 7): Promise<AccountUsage> {
  supabaseAuthService.onAccountChange(forgetUsage);
  if (cached && Date.now() - cached.time < ACCOUNT_USAGE_CACHE_MS) return cached.usage;
  const { loggedIn, accessToken } = await supabaseAuthService.getCurrentSession();
  if (!loggedIn || !accessToken) throw new Error('Must be logged in to fetch account usage');
  const before = era;
  const usage = await supabaseAuthService
    .getClient()
    .invoke<AccountUsage | null>('newapi-account', { days })
    .catch((error) => {
      throw new Error(formatEdgeFunctionError(error));
    });
  if (!usage?.user || !usage.quota) throw new Error('Invalid account usage response');
  if (before !== era) throw new Error('Must be logged in to fetch account usage');
  cached = { usage, time: Date.now() };
  return usage;
}
