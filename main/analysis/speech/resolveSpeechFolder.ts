import { expandHome } from '../../../platform/files';
import { getSettings } from '../../settings';

/** The folder of the speech model, as a user writes it; that of the settings when none is named. */
export async function resolveSpeechFolder(folder?: string): Promise<string> {
  const named = folder?.trim() || (await getSettings()).localAsr.modelPath || '';
  return expandHome(named);
}
