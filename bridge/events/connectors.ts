import type { ConnectorPlatformState } from '../requests/connectors';

export interface ConnectorEvents {
  /** At each change of a platform's status. */
  'connector:onStatusChanged': ConnectorPlatformState;
}
