import { t } from '../../language';
import { inTurn } from './CanvasFile';
import { useCanvasStore } from './useCanvasStore';

/**
 * Brings what was typed last on the canvas into its file. To be called at each press of the user that has the main process
 * or an agent read the canvas. Throws when it cannot be saved.
 */
export async function saveOpenCanvas(): Promise<void> {
  const { isDirty, saveCanvas } = useCanvasStore.getState();
  // What was closed is on its way to the file.
  if (!isDirty) await inTurn(async () => undefined);
  else if (!(await saveCanvas())) throw new Error(t('common.saveFailed'));
}
