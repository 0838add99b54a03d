/*
 * Renders the buttons that act on the found posts, the progress of a running download and the
 * outcome of the last one. Everything is read from the platform's store in `COLLECT_STORES`; the
 * components keep no state of their own. The store's `status` decides between the two views: while
 * it is `downloading`, the progress with its cancel button replaces the rest. Once the job has a
 * result, the outcome stands beside the buttons, so another download can follow directly.
 */
import type { CollectJobResult, SocialPlatform } from '../../../common/collectors';
import { useTranslation } from '../../language';
import { Button, Checkbox } from '../../widgets';
import { ToolPath, ToolProgress } from '../frame';
import { estimateProgressPercent, formatCollectProgress } from './collectProgress';
import { COLLECT_STORES, type CollectStore } from './collectStores';
import { explainCollectError } from './explainCollectError';

/** What can be done with the posts, how far it is, and how it went. */
export function CollectActions({ platform }: { platform: SocialPlatform }) {
  const { t } = useTranslation();
  const store = COLLECT_STORES[platform]();
  const { status, items, selectedIds, activeTab, job } = store;
  // Returns after the hooks have run, so their order stays the same when a download begins or
  // ends.
  if (status === 'downloading') return <Downloading store={store} />;

  // `downloading` needs no mention here, since it has already returned above.
  const isBusy = status === 'collecting' || status === 'picking-directory';
  // Only Douyin's tabs change the actions. Elsewhere the tab counts as empty, which leads to
  // `startDownload` as the key below.
  const tab = platform === 'douyin' ? activeTab : '';
  const startKey =
    tab === 'comments' ? 'exportComments' : tab === 'live' ? 'startRecording' : 'startDownload';
  // A live room is recorded, not picked from a list: the selection buttons are left out, and the
  // start button works with nothing selected.
  const isLive = tab === 'live';
  const hasPosts = items.length > 0;
  return (
    <>
      {hasPosts && tab !== 'comments' && !isLive && (
        <>
          <Button disabled={isBusy} onClick={store.selectAll}>
            {t('socialCollect.selectAll')}
          </Button>
          <Button disabled={isBusy} onClick={store.deselectAll}>
            {t('socialCollect.deselectAll')}
          </Button>
        </>
      )}
      {hasPosts && platform === 'douyin' && tab !== 'comments' && !isLive && (
        <Checkbox
          label={t('socialCollect.includeComments')}
          checked={store.includeComments}
          disabled={isBusy}
          onChange={store.setIncludeComments}
        />
      )}
      {job?.result && <Outcome store={store} platform={platform} />}
      {job && (
        <Button tone="quiet" onClick={store.reset}>
          {t('socialCollect.restart')}
        </Button>
      )}
      {hasPosts && (
        <Button
          // What was just done is not the next thing to do.
          tone={job?.result?.success ? 'plain' : 'primary'}
          size="main"
          disabled={isBusy || (selectedIds.size === 0 && !isLive)}
          onClick={() => void store.startDownload()}
        >
          {t(`socialCollect.${startKey}`)} ({selectedIds.size}/{items.length})
        </Button>
      )}
    </>
  );
}

function Downloading({ store: { job, cancelDownload } }: { store: CollectStore }) {
  const { t } = useTranslation();
  // `progress` is missing between the start and the first message; the text for a starting
  // download fills that gap.
  const { progress, result, isStopping } = job ?? {};
  // The estimate is a percentage or undefined, while the bar gets a fraction: 46 becomes 0.46, and
  // undefined is passed on as it is.
  const share = progress && estimateProgressPercent(progress);
  // A running job already has a result if its progress messages carry `soFar`, so failures can be
  // counted before the end.
  const failed = result?.failed.length ?? 0;
  return (
    <ToolProgress
      label={t('socialCollect.downloading')}
      share={share && share / 100}
      onCancel={isStopping ? undefined : () => void cancelDownload()}
      failures={failed > 0 ? [t('socialCollect.failedCount', { count: failed })] : []}
    >
      {isStopping
        ? t('socialCollect.stopping')
        : progress
          ? formatCollectProgress(progress)
          : t('socialCollect.steps.startingDownload')}
    </ToolProgress>
  );
}

/** Both what was downloaded and what was not; why stands on the cards. */
function Outcome({ store: { job }, platform }: { store: CollectStore; platform: SocialPlatform }) {
  const { t } = useTranslation();
  const { result, directory = '', progress } = job ?? {};
  if (!result) return null;
  const { downloaded, failed } = result;
  // A `*` in place of a post's id marks an error of the whole job. Its explanation is then shown
  // instead of a count. The search goes through all values because the name of the id field
  // depends on the platform.
  const whole = failed.find((post) => Object.values(post).includes('*'));
  const wasCancelled = progress?.phase === 'cancelled' || failed.some(({ error }) => error === 'Cancelled');
  // Posts left over by a cancellation are not broken. With two errors `Cancelled` and one `HTTP
  // 403`, this is 1, and the cancelled line and the failed line both appear.
  const broken = failed.filter(({ error }) => error !== 'Cancelled').length;
  const file = postListOf(platform, result);
  return (
    <div className="collect-outcome" role="status">
      <span>
        {wasCancelled && <b>{t('socialCollect.cancelled', { count: downloaded.length })}</b>}
        {!wasCancelled && downloaded.length > 0 && (
          <b data-good title={file && t('socialCollect.exported', { file })}>
            {t('socialCollect.downloadSuccess', { count: downloaded.length })}
          </b>
        )}
        {broken > 0 && (
          <b data-bad title={failed.map(({ error }) => explainCollectError(error)).join('\n')}>
            {whole ? explainCollectError(whole.error) : t('socialCollect.failedCount', { count: broken })}
          </b>
        )}
      </span>
      <ToolPath path={directory} />
    </div>
  );
}

/** The list of posts that a download leaves beside their files. Comments alone and a live room leave none. */
function postListOf(platform: SocialPlatform, { exportPath }: CollectJobResult): string | undefined {
  // For `xhs` the export path plays no part. Elsewhere its ending decides:
  // `/x/download-result.json` gives `awemes.json`, `73_comments.json` gives nothing, and the
  // success count then has no tooltip.
  if (platform === 'xhs') return 'notes.json';
  return exportPath?.endsWith('download-result.json') ? 'awemes.json' : undefined;
}
