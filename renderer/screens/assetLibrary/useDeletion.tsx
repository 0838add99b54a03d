import { type ReactNode, useState } from 'react';
import { type ProjectAsset, toProjectRelativePath } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { useTranslation } from '../../language';
import { dataOf } from '../../stores';
import { DeleteDialog } from '../../widgets';

/** Deletes files of a project, once the user has been asked. */
export function useDeletion(
  projectId: string,
  { onDeleted, onFailed }: { onDeleted: (asset: ProjectAsset) => void; onFailed: (reason: string) => void },
): { askToDelete: (asset: ProjectAsset) => void; question: ReactNode } {
  const { t } = useTranslation();
  const [asked, askToDelete] = useState<ProjectAsset>();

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
      onClose={() => askToDelete(undefined)}
      onDelete={() => void remove(asked)}
    >
      {asked.nodeName && t('assets.deleteShownFile', { node: asked.nodeName })}
      {t('fileTree.deleteConfirmMessage')}
      {/* Two episodes may each have one of that name. */}
      <span className="asset-library__place">{toProjectRelativePath(projectId, asked.path)}</span>
    </DeleteDialog>
  );
  return { askToDelete, question };
}
