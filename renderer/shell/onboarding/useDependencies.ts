/*
 * Keeps what the last check found and runs the installation of FFmpeg. A check runs on mount and
 * whenever the caller asks for one. An installation listens for progress, waits for its answer,
 * tells the outcome in a notice and then looks again to refresh the FFmpeg entry alone.
 */
import { useEffect, useState } from 'react';
import type { AnswerOf, DependencyStatus } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { useToastStore } from '../../widgets';
import type { InstallProgress } from './environmentStep';

type Found = Extract<AnswerOf<'dependency:check'>, { success: true }>['data'];

const MISSING: DependencyStatus = { available: false, bundled: false };
const DONE_SHOWN_MS = 5000;
const FAILURE_SHOWN_MS = 8000;

/** The programs that rendering needs, as the last look found them, and the installation of FFmpeg. */
export function useDependencies() {
  const { t } = useTranslation();
  const [found, setFound] = useState<Found>();
  const [checking, setChecking] = useState(true);
  const [installing, setInstalling] = useState(false);
  const [installProgress, setInstallProgress] = useState<InstallProgress>();

  async function check() {
    setChecking(true);
    setFound(await look());
    setChecking(false);
  }

  async function installFfmpeg() {
    const say = (key: string) => `FFmpeg ${t(`onboarding.step1.${key}`)}`;
    const tellFailure = (message: string) =>
      useToastStore.getState().addToast({ message, duration: FAILURE_SHOWN_MS });
    const unknown = t('onboarding.step1.unknownError');
    const startedAt = Date.now();
    setInstalling(true);
    setInstallProgress(undefined);
    // Subscribed before the installation is requested, so that early progress is not lost.
    const stop = appBridge.dependency.onInstallProgress(setInstallProgress);
    try {
      const answer = await appBridge.dependency.install({ tool: 'ffmpeg' });
      if (answer.success && answer.data.success) {
        useToastStore.getState().addToast({
          message: `${say('installSuccess')} (${secondsSince(startedAt)}s)`,
          tone: 'success',
          duration: DONE_SHOWN_MS,
        });
      } else {
        // Two things can fail: the call itself, or the installation that a successful call reports
        // on. Without a reason from either, the text for an unknown error is used.
        const reason = answer.success ? !answer.data.success && answer.data.error : answer.error;
        tellFailure(`${say('installFailed')}: ${reason || unknown}`);
      }
      // Runs after success and failure alike. It uses `look` and not `check`, so the rows do not
      // go back to checking.
      const { ffmpeg } = await look();
      // While the first check has not yet answered there is nothing to merge into, and `undefined`
      // stays.
      setFound((before) => before && { ...before, ffmpeg });
    } catch (error) {
      tellFailure(`${say('installError')}: ${messageOf(error, unknown)}`);
    } finally {
      // Runs on each way out, so neither the listener nor the busy state outlives the
      // installation.
      stop();
      setInstalling(false);
      setInstallProgress(undefined);
    }
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a look when the step opens
  useEffect(() => void check(), []);

  return { found, checking, check, installing, installProgress, installFfmpeg };
}

/** What cannot be looked at counts as missing. */
async function look(): Promise<Found> {
  const answer = await appBridge.dependency.check().catch(() => undefined);
  return answer?.success ? answer.data : { zeravurarus: MISSING, ffmpeg: MISSING };
}

export function secondsSince(time: number): string {
  return ((Date.now() - time) / 1000).toFixed(1);
}
