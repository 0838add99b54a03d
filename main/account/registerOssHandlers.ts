/*
 * Serves the windows' three requests about cloud storage: when its credentials expire, dropping
 * them, and trying the connection. The first handler picks the expiry out of the credentials
 * before it replies, so the rest stays in the main process.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, registerIpcHandler } from '../requests';
import { OssService } from './OssService';
import { stsCredentialManager } from './StsCredentialManager';

/** A window learns how long the storage credentials last, never the credentials. */
export function registerOssHandlers(): void {
  const { oss } = IPC_CHANNELS;
  registerIpcHandler(
    oss.getStsToken,
    answer('Unknown error', async () => {
      const { expiration } = await stsCredentialManager.getCredentials();
      return ipcOk({ expiration });
    }),
  );
  registerIpcHandler(oss.invalidateStsToken, () => {
    stsCredentialManager.invalidate();
    return ipcOk(null);
  });
  registerIpcHandler(oss.testConnection, () => OssService.testConnection());
}
