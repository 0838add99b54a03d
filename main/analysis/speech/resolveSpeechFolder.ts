import { homedir } from 'node:os';
import { getSettings } from '../../settings';

/** The folder of the speech model, as a user writes it; that of the settings when none is named. */
export async function resolveSpeechFolder(folder?: string): Promise<string> {
  const named = folder?.trim() || (await getSettings()).localAsr.modelPath || '';
  return named.replace(/^~(?=[/\\]|$)/, () => process.env.HOME || homedir());
}
