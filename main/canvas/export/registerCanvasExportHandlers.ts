/*
 * Lets a window order the archive of its nodes' files and sends it each step of the progress
 * meanwhile.
 */
import { type AssetExportProgress, IPC_CHANNELS } from '../../../bridge';
import { answer, explainFailure, registerIpcHandlerWithSender } from '../../requests';
import { exportNodeAssets } from './exportNodeAssets';

export function registerCanvasExportHandlers(): void {
  const { exportAssets, onExportAssetsProgress } = IPC_CHANNELS.canvas;
  registerIpcHandlerWithSender(
    exportAssets,
    answer('Export failed', async (request, window) => {
      const tell = (progress: AssetExportProgress) => window.send(onExportAssetsProgress, progress);
      try {
        return { success: true as const, ...(await exportNodeAssets(request, tell)) };
      } catch (error) {
        // The window hears of the failure as a last step of progress; the error goes on to
        // `answer`.
        tell({ phase: 'error', current: 0, total: 0, message: explainFailure(error) });
        throw error;
      }
    }),
  );
}
