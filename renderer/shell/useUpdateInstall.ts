import { useEffect, useState } from 'react';
import { messageOf } from '../../common/errors';
import { useTranslation } from '../language';

interface UpdateInstall {
  phase: 'idle' | 'downloading' | 'preparing' | 'ready';
  /** Whole percent of the download. */
  progress: number;
  error: string;
}

const READY: UpdateInstall = { phase: 'ready', progress: 100, error: '' };
/**
 * The word that the package can be installed comes about when the download is answered. It never comes again: after
 * this time without it, it was given before the dialog opened.
 */
const READY_EVENT_MS = 1000;

/** Downloads a new version and hands over to its installer. */
export function useUpdateInstall(feedUrl: string) {
  const { t } = useTranslation();
  const [state, setState] = useState<UpdateInstall>({ phase: 'idle', progress: 0, error: '' });

  useEffect(
    () =>
      appBridge.updater.onEvent(({ event, payload }) => {
        setState((last) => {
          if (event === 'install-ready') return READY;
          // Events that come late, after the package was made ready, change nothing.
          if (last.phase === 'ready') return last;
          if (event === 'progress') {
            return { phase: 'downloading', progress: Math.round(payload.percent), error: '' };
          }
          if (event === 'update-downloaded') return { ...last, phase: 'preparing' };
          return event === 'error' ? { phase: 'idle', progress: 0, error: payload.message } : last;
        });
      }),
    [],
  );

  return {
    ...state,
    async download() {
      setState({ phase: 'downloading', progress: 0, error: '' });
      const fail = (error: string) => setState({ phase: 'idle', progress: 0, error });
      try {
        const answer = await appBridge.updater.download({ feedUrl });
        if (!answer.success) return fail(answer.error || 'Download failed');
        setState((last) => (last.phase === 'ready' ? last : { ...last, phase: 'preparing' }));
        setTimeout(() => setState((last) => (last.phase === 'preparing' ? READY : last)), READY_EVENT_MS);
      } catch (error) {
        fail(messageOf(error, 'Download failed'));
      }
    },
    async install() {
      const fail = (error: string) => setState((last) => ({ ...last, error }));
      try {
        const answer = await appBridge.updater.install();
        if (!answer.success) fail(answer.error || t('update.installFailed'));
      } catch (error) {
        fail(messageOf(error, t('update.installFailed')));
      }
    },
  };
}
