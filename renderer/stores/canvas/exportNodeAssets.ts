import type { AssetExport, AssetExportProgress } from '../../../bridge';
import { t } from '../../language';
import { useCanvasStore } from './useCanvasStore';

/** Without a single file to export. */
const NOTHING = ['NO_ASSETS', 'NO_EXPORTABLE_ASSETS'];

/** Packs all files that the nodes of the open canvas show into one archive in this folder. Throws the reason. */
export async function exportNodeAssets(
  { outputDirectory, projectTitle }: { outputDirectory: string; projectTitle: string },
  onProgress: (progress: AssetExportProgress) => void,
): Promise<AssetExport> {
  const { nodes, loadedProjectId } = useCanvasStore.getState();
  const stopListening = appBridge.canvas.onExportAssetsProgress(onProgress);
  try {
    const answer = await appBridge.canvas.exportAssets({
      projectId: loadedProjectId ?? '',
      projectTitle,
      outputDirectory,
      // As they stand here, with edits that are not in the file yet.
      nodes: nodes.map(({ id, type, parentId, data }) => ({ id, type, parentId, data })),
      ungroupedFolderName: t('canvas.tree.ungrouped'),
    });
    if (answer.success) return answer;
    if (NOTHING.includes(answer.error)) throw new Error(t('canvas.tree.exportModal.empty'));
    throw new Error(answer.error || t('canvas.tree.exportModal.error'));
  } finally {
    stopListening();
  }
}
