import { useEffect, useRef, useState } from 'react';
import type { EventPayload } from '../../bridge';
import { messageOf } from '../../common/errors';
import { t } from '../language';
import { dataOf } from '../stores';

export type LocalAsrEngine =
  /** "idle": there is no model yet. */
  | { status: 'idle' | 'checking' | 'ready' }
  | { status: 'error'; error: string }
  /** `progress` comes with the first event, which also tells which download it is. */
  | { status: 'downloading'; progress?: EventPayload<'asr:downloadProgress'> };

/** The speech model in a folder: whether it can be used, and the way to get it. Each new folder is looked into. */
export function useLocalAsrEngine(modelPath: string, options: { onModelReady?: () => void } = {}) {
  const [engine, setEngine] = useState<LocalAsrEngine>({ status: 'idle' });
  const latest = useRef(engine);
  const downloads = useRef(0);
  const onModelReady = useRef(options.onModelReady);
  onModelReady.current = options.onModelReady;
  /** As it is now: a download takes minutes, and the settings go on. */
  const folder = useRef(modelPath);
  folder.current = modelPath;

  function show(next: LocalAsrEngine) {
    latest.current = next;
    setEngine(next);
    if (next.status === 'ready') onModelReady.current?.();
  }

  async function checkEngine() {
    if (latest.current.status === 'downloading') return;
    const checking: LocalAsrEngine = { status: 'checking' };
    show(checking);
    const found = await check(modelPath);
    // Another folder was named meanwhile, or a download began.
    if (latest.current === checking) show(found);
  }

  async function downloadModel() {
    if (!modelPath.trim()) return;
    const mine = ++downloads.current;
    show({ status: 'downloading' });
    try {
      dataOf(await appBridge.asr.downloadModel({ destPath: modelPath }), t('speech.downloadFailed'));
    } catch (error) {
      // One that was cancelled says so already.
      if (latest.current.status !== 'downloading' || mine !== downloads.current) return;
      const failed: LocalAsrEngine = {
        status: 'error',
        error: messageOf(error, t('speech.downloadFailed')),
      };
      show(folder.current === modelPath ? failed : await check(folder.current));
    }
  }

  function cancelDownload() {
    const { current } = latest;
    if (current.status !== 'downloading' || !current.progress) return;
    const { downloadId } = current.progress;
    show({ status: 'error', error: t('speech.downloadCancelled') });
    appBridge.asr.cancelDownload({ downloadId }).catch(() => undefined);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a check for each folder
  useEffect(() => {
    void checkEngine();
  }, [modelPath]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: `show` reads only what stays
  useEffect(
    () =>
      appBridge.asr.onDownloadProgress(async (progress) => {
        const { current } = latest;
        const known = current.status === 'downloading' ? current.progress?.downloadId : undefined;
        if (known && known !== progress.downloadId) return;
        // A download that was begun before the page was opened shows here too.
        if (progress.phase !== 'complete') return show({ status: 'downloading', progress });
        const found = await check(folder.current);
        if (latest.current === current) show(found);
      }),
    [],
  );

  return { engine, checkEngine, downloadModel, cancelDownload };
}

async function check(modelPath: string): Promise<LocalAsrEngine> {
  if (!modelPath.trim()) return { status: 'idle' };
  try {
    const answer = await appBridge.asr.checkEngine({ modelPath });
    const { ready, isMissing, error } = dataOf(answer, t('speech.checkFailed'));
    if (ready) return { status: 'ready' };
    return isMissing ? { status: 'idle' } : { status: 'error', error: error || t('speech.notReady') };
  } catch (error) {
    return { status: 'error', error: messageOf(error, t('speech.checkFailed')) };
  }
}
