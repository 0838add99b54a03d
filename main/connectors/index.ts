export { ConnectorService } from './ConnectorService';
export { registerConnectorHandlers } from './registerConnectorHandlers';
