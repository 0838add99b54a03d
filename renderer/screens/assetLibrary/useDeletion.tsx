/*
 * Asks before a file is deleted and tells in the question what still uses it. The caller starts
 * with askToDelete and must render the returned question; the dialog opens at once, and the uses
 * are added when their search answers. A confirmed deletion ends in onDeleted or, on failure, in
 * onFailed with the reason.
 */
import { type ReactNode, useState } from 'react';
import type { AssetUse } from '../../../bridge';
import { type ProjectAsset, toProjectRelativePath } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { dataOf, latestOnly } from '../../stores';
import { DeleteDialog } from '../../widgets';

/** Deletes files of a project, once the user has been asked. */
export function useDeletion(
  projectId: string,
  { onDeleted, onFailed }: { onDeleted: (asset: ProjectAsset) => void; onFailed: (reason: string) => void },
): { askToDelete: (asset: ProjectAsset) => void; question: ReactNode } {
  const { t } = useTranslation();
  const [asked, setAsked] = useState<ProjectAsset>();
  const [uses, setUses] = useState<AssetUse[]>([]);
  const [beginSearch] = useState(latestOnly);

  function askToDelete(asset: ProjectAsset) {
    // Cleared first, or the question would name the uses of the file asked about before until the
    // new answer comes.
    setUses([]);
    setAsked(asset);
    // If a second file is asked about while the first is still searched for, the late answer for
    // the first is dropped. A search that fails leaves the question open without any uses.
    const isLatest = beginSearch();
    // Not for the whole list: all texts of the project are read for it.
    appBridge.asset
      .findUses({ projectId, path: asset.path })
      .then((answer) => isLatest() && setUses(dataOf(answer, '')))
      .catch((error) => console.warn('[Assets] Who needs the file is not known:', error));
  }

  // A use may come without a name; the text then gets an empty one.
  const tellUse = ({ kind, name = '' }: AssetUse) => t(`assets.uses.${kind}`, { name });

  async function remove(asset: ProjectAsset) {
    const { name: fileName, path } = asset;
    try {
      dataOf(await appBridge.asset.delete({ projectId, fileName, path }), t('assets.deleteFailed'));
      onDeleted(asset);
    } catch (error) {
      onFailed(messageOf(error, t('assets.deleteFailed')));
    }
  }

  const question = asked && (
    <DeleteDialog
      title={t('fileTree.deleteConfirmTitle', { name: asked.name })}
      onClose={() => setAsked(undefined)}
      onDelete={() => void remove(asked)}
    >
      {uses.length > 0 &&
        t('assets.deleteNeededFile', { uses: uses.map(tellUse).join(t('assets.useSeparator')) })}
      {t('fileTree.deleteConfirmMessage')}
      {/* Two episodes may each have one of that name. */}
      <span className="asset-library__place">{toProjectRelativePath(projectId, asked.path)}</span>
    </DeleteDialog>
  );
  return { askToDelete, question };
}
