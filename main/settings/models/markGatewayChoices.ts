import { createHash } from 'node:crypto';
import { getSettings } from '../settingsFile';

/** Not chosen for the gateway in use: its key, which may be renewed, and lists that the program keeps. */
const LEFT_OUT = ['apiKey', 'ttsVoices', 'ownModels', 'accountModels'];

/**
 * Stands for the gateway of the settings and for the models and voices chosen there. While it stays the same, a refused
 * order would be refused again.
 */
export async function markGatewayChoices(): Promise<string> {
  const { newApi } = await getSettings();
  const chosen = Object.entries(newApi).filter(([name]) => !LEFT_OUT.includes(name));
  return createHash('sha256').update(JSON.stringify(chosen.sort())).digest('base64url').slice(0, 16);
}
