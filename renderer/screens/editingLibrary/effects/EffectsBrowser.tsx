/*
 * Loads the effect packs from their store and shows them as a wall, with a detail dialog for the
 * one that was opened. While there are packs they stay on screen, and a failure is told in the
 * tools at the head; with none, `LoadState` takes the place of the wall and tells of loading,
 * failure or emptiness.
 */
import { useEffect, useState } from 'react';
import type { EffectPack } from '../../../../common/compositions';
import { useTranslation } from '../../../language';
import { useEffectPackStore } from '../../../stores';
import { LibraryTools } from '../LibraryTools';
import { LoadState } from '../LoadState';
import { useRefresh } from '../useRefresh';
import { EffectDetailDialog } from './EffectDetailDialog';
import { EffectWall } from './EffectWall';
import './effects.css';

/** The effects for captions, each as it looks. */
export function EffectsBrowser() {
  const { t } = useTranslation();
  const { effectPacks, loading, error, listEffectPacks, syncEffectPackCatalog } = useEffectPackStore();
  const [opened, setOpened] = useState<EffectPack>();
  // The order matters: the sync has to be finished before the list is read, or the wall would show
  // the packs from before it.
  const { isRefreshing, failure, onRefresh } = useRefresh(async () => {
    await syncEffectPackCatalog();
    await listEffectPacks();
  });
  // Opening the tab just reads the list; the catalog is synced on request.
  useEffect(() => void listEffectPacks(), [listEffectPacks]);

  const hasPacks = effectPacks.length > 0;
  return (
    <>
      <LibraryTools
        count={hasPacks ? t('editingLibrary.effects.resultCount', { count: effectPacks.length }) : undefined}
        refreshLabel={t('editingLibrary.refresh')}
        isHosted
        isRefreshing={isRefreshing}
        failure={hasPacks && (failure ?? error)}
        onRefresh={onRefresh}
      />
      {hasPacks ? (
        <EffectWall packs={effectPacks} opened={opened} onOpen={setOpened} />
      ) : (
        <LoadState
          isLoading={loading || isRefreshing}
          loadingLabel={t('editingLibrary.loading')}
          error={failure ?? error}
          onRetry={onRefresh}
          emptyTitle={t('editingLibrary.effects.empty')}
          refreshLabel={t('editingLibrary.refresh')}
        />
      )}
      {opened && <EffectDetailDialog entry={opened} onClose={() => setOpened(undefined)} />}
    </>
  );
}
