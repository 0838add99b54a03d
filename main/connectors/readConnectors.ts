import { type ConnectorSettings, mergeConnectorSettings } from '../../common/settings';
import { getSettings } from '../settings';

/** The settings of the chat programs as they are now. */
export async function readConnectors(): Promise<ConnectorSettings> {
  return mergeConnectorSettings((await getSettings()).connectors);
}
