/*
 * Wraps each action on the connection in a busy flag, and puts a question before the installation
 * when the status offers consent but not yet `install`.
 */
import { useState } from 'react';
import type { useResolveMcp } from './useResolveMcp';

/** What the user has done to the connection, one thing at a time. The first installation needs their consent. */
export function useResolveWork(resolve: ReturnType<typeof useResolveMcp>) {
  const [isBusy, setIsBusy] = useState(false);
  const [asksConsent, setAsksConsent] = useState(false);

  async function run(action: () => Promise<unknown>) {
    setIsBusy(true);
    // Clears the flag after a failure too; the rejection still reaches the caller.
    await action().finally(() => setIsBusy(false));
  }

  return {
    isBusy,
    run,
    install() {
      const { availableActions } = resolve.status;
      const needsConsent =
        !availableActions.includes('install') && availableActions.includes('acceptConsent');
      if (needsConsent) setAsksConsent(true);
      else void run(resolve.install);
    },
    asksConsent,
    refuseConsent: () => setAsksConsent(false),
    acceptConsent() {
      setAsksConsent(false);
      // Both steps share one run, so the flag stays set between them.
      void run(async () => {
        await resolve.acceptConsent();
        await resolve.install();
      });
    },
  };
}
