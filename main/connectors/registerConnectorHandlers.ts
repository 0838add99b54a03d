/*
 * Connects the channels of the connector settings with the service that is passed in, and the
 * platform test with a function that needs no service. Each handler is wrapped in `answer`
 * together with the text for its failure. Nothing is kept here: status, settings and the list of
 * unauthorized senders come from the service.
 */
import { IPC_CHANNELS, ipcFail, ipcOk } from '../../bridge';
import { answer, registerIpcHandler } from '../requests';
import type { ConnectorService } from './ConnectorService';
import { testConnectorPlatform } from './testConnectorPlatform';

/** What the settings page asks about the chat programs. */
export function registerConnectorHandlers(connectors: ConnectorService): void {
  const channels = IPC_CHANNELS.connector;
  registerIpcHandler(
    channels.getStatus,
    answer('Failed to get connector status', async () => ipcOk(await connectors.getStatusSnapshot())),
  );
  registerIpcHandler(
    channels.saveSettings,
    answer('Failed to save connector settings', async ({ connectors: settings, ...secrets }) => {
      // The secrets are whatever the request holds besides `connectors`, so a field added to it
      // arrives at the service as a secret, too.
      await connectors.saveConnectorSettings(settings, secrets);
      return ipcOk({ saved: true as const });
    }),
  );
  registerIpcHandler(
    channels.setPlatformEnabled,
    answer(
      'Failed to set platform enabled state',
      async ({ platform, enabled, connectors: settings, ...secrets }) =>
        ipcOk(await connectors.setPlatformEnabled({ platform, enabled, connectors: settings, secrets })),
    ),
  );
  registerIpcHandler(
    channels.testPlatform,
    answer('Platform test failed', async (request) => {
      // This call never rejects, so a failed test has to be turned into a failed answer here.
      const result = await testConnectorPlatform(request);
      return result.ok ? ipcOk(result) : ipcFail(result.error);
    }),
  );
  registerIpcHandler(
    channels.listRecentUnauthorized,
    answer('Failed to list unauthorized senders', () =>
      ipcOk({ senders: connectors.listRecentUnauthorized() }),
    ),
  );
  registerIpcHandler(
    channels.testPush,
    answer('Test push failed', async (request) => {
      const result = await connectors.testPush(request?.connectors, request?.platforms);
      return result.ok ? ipcOk(result) : ipcFail(result.error ?? 'Failed to send test push');
    }),
  );
}
