/*
 * Shows one result and what can be done with it. Both components read the same ShownResult: its
 * url decides between the player and an empty state, and between offering a download and not. Its
 * task supplies the status, the error and whether it is a part of a long film. Going back and
 * starting again are left to callbacks, while the state of saving is kept here.
 */
import { ArrowLeft, CircleAlert, Download, RotateCcw } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { messageOf } from '../../../common/errors';
import { explainTaskError } from '../../../common/tasks';
import { useTranslation } from '../../language';
import { downloadResultMedia } from '../../stores';
import { Button, EmptyState, UnifiedVideoPlayer, useToastStore } from '../../widgets';
import { ToolPath } from '../frame';
import type { ShownResult } from './shownResult';

/** A film that a tool has made, or why there is none. */
export function ToolResult({ result, hasMore }: { result: ShownResult; hasMore: boolean }) {
  const { t } = useTranslation();
  const { url, task } = result;
  // The address decides, not the status: a completed task without one is told as unavailable, and
  // a missing or queued task as generating.
  if (!url) {
    const hasFailed = task?.status === 'failed';
    const isReady = task?.status === 'completed';
    return (
      <EmptyState
        icon={hasFailed || isReady ? <CircleAlert size={28} strokeWidth={1.4} /> : undefined}
        title={t(`tools.video.${hasFailed ? 'failed' : isReady ? 'unavailable' : 'generating'}`)}
        text={task?.error && explainTaskError(task.error, t)}
      />
    );
  }
  // The key gives each address a player of its own, so playback state does not pass from one film
  // to the next.
  return (
    <div
      className="tool-film"
      // What stands under the film stays in sight.
      style={{ '--film-room': hasMore ? '42vh' : 'calc(100vh - 230px)' } as CSSProperties}
    >
      <UnifiedVideoPlayer key={url} src={url} ariaLabel={t('tools.video.result')} controls="below" />
    </div>
  );
}

interface ResultActionsProps {
  result: ShownResult;
  hasMerged: boolean;
  /** Saving it is the one thing to do next. */
  isMain: boolean;
  /** Leads back from what the user chose to the newest film. */
  onBack: () => void;
  /** Leads back to the form. */
  onAgain: () => void;
}

/** What can be done with the result. */
export function ResultActions({ result, hasMerged, isMain, onBack, onAgain }: ResultActionsProps) {
  const { t } = useTranslation();
  const { url } = result;
  const [isSaving, setSaving] = useState(false);
  const [savedAs, setSavedAs] = useState('');

  // Resolves even when the download fails, because a rejection is turned into the same shape as an
  // error answer. So the button is released in each case.
  async function save(address: string): Promise<void> {
    setSaving(true);
    const failed = t('canvas.resultDownload.failed');
    // The query is cut off before saving: "film.mp4?v=5" is asked for as "film.mp4". Splitting
    // gives at least one piece, which is why the assertion holds.
    const saved = await downloadResultMedia(address.split('?')[0]!).catch((error) => ({
      status: 'error' as const,
      error: messageOf(error, failed),
    }));
    if (saved.status === 'saved') setSavedAs(saved.path);
    // An empty error text falls back to the general one, so the toast has words in it.
    if (saved.status === 'error') useToastStore.getState().addToast({ message: saved.error || failed });
    setSaving(false);
  }

  // Changes only the wording of the way back: with a joined film present, a chosen part leads back
  // to that one.
  const isPart = hasMerged && result.task?.segmentBatch !== undefined;
  return (
    <>
      {result.isChosen ? (
        <Button title={t(`tools.video.${isPart ? 'backToMergedTitle' : 'backTitle'}`)} onClick={onBack}>
          <ArrowLeft size={16} />
          {t(`tools.video.${isPart ? 'backToMerged' : 'back'}`)}
        </Button>
      ) : (
        <Button onClick={onAgain}>
          <RotateCcw size={16} />
          {t('tools.video.again')}
        </Button>
      )}
      {savedAs && <ToolPath path={savedAs} />}
      {url && (
        <Button
          tone={isMain ? 'primary' : 'plain'}
          size="main"
          disabled={isSaving}
          onClick={() => void save(url)}
        >
          <Download size={16} />
          {t(isSaving ? 'assets.downloading' : 'common.download')}
        </Button>
      )}
    </>
  );
}
