import { type ConnectorPlatform, isKeyPreview } from '../../common/settings';
import { secretStore } from '../account';

const SERVICE = 'tessaloom-connectors';
const ACCOUNTS: Record<ConnectorPlatform, string> = {
  feishu: 'feishu-app-secret',
  telegram: 'telegram-bot-token',
};

/** The secret of a platform: Feishu's application secret, or the token of the Telegram bot. */
export function getConnectorSecret(platform: ConnectorPlatform): Promise<string | null> {
  return secretStore.getKey(SERVICE, ACCOUNTS[platform]);
}

/** Answers whether there was one to store: a blank text and a preview stand for the stored secret. */
export async function saveConnectorSecret(platform: ConnectorPlatform, typed = ''): Promise<boolean> {
  if (!typed.trim() || isKeyPreview(typed)) return false;
  await secretStore.storeKey(SERVICE, ACCOUNTS[platform], typed);
  return true;
}

/** What the user typed, or else the stored secret; empty when there is none. */
export async function resolveSubmittedSecret(platform: ConnectorPlatform, typed = ''): Promise<string> {
  const secret = typed.trim();
  return secret && !isKeyPreview(secret) ? secret : ((await getConnectorSecret(platform)) ?? '').trim();
}
