import { useState } from 'react';
import { messageOf } from '../../../common/errors';

/** Brings a list up to date by a press; when that fails, says why. */
export function useRefresh(work: () => Promise<void>) {
  const [isRefreshing, setRefreshing] = useState(false);
  const [failure, setFailure] = useState<string>();
  async function onRefresh(): Promise<void> {
    setRefreshing(true);
    setFailure(undefined);
    await work().catch((error) => setFailure(messageOf(error)));
    setRefreshing(false);
  }
  return { isRefreshing, failure, onRefresh };
}
