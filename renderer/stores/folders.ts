import type { AskOf } from '../../bridge';
import { t } from '../language';
import { useToastStore } from '../widgets';

/** Shows a file where it lies, in the system's file manager; without a project by its absolute path. A failure is told in a notice. */
export async function showInFolder(file: AskOf<'file:open'>): Promise<void> {
  const answer = await appBridge.file.open({ ...file, reveal: true }).catch(() => undefined);
  if (answer?.success) return;
  useToastStore.getState().addToast({ message: answer?.error || t('common.error') });
}

/** The folder that the user picks, if any. */
export async function pickFolder(): Promise<string | undefined> {
  const answer = await appBridge.file.pickDirectory();
  return (answer.success && answer.data?.path) || undefined;
}
