/*
 * Presents DaVinci Resolve as an editing backend whose health depends on the tools its server
 * offers at the moment of asking. Selection can therefore settle on it, but each of its four
 * phases answers with a failure rather than throwing.
 */
import { RESOLVE_MCP_SERVER_NAME } from '../../../common/settings';
import { mcpServerManager } from '../../toolServers';
import type { BackendFailureCode, EditingBackend, EditingBackendFailure } from './EditingBackend';

/**
 * One value serves as the backend's id and as the server name by which its tools are found.
 */
const id = RESOLVE_MCP_SERVER_NAME;
const REQUIRED_TOOLS = ['resolve_control', 'project_manager', 'media_pool'];

/** DaVinci Resolve, reached through its tool server. An agent can use that server's tools; plans are not for it yet. */
export const resolveBackend: EditingBackend = {
  id,
  supports: ['render-video', 'timeline-nle', 'color-grade'],
  healthCheck() {
    const offered = mcpServerManager.getAvailableTools().filter(({ serverName }) => serverName === id);
    if (offered.length === 0) {
      return {
        ok: false,
        code: 'backend-unavailable',
        message: 'DaVinci Resolve MCP server is not connected',
        fixHint: 'Install davinci-resolve-mcp skill and connect Resolve',
      };
    }
    const names = offered.map(({ name }) => name);
    // Extra tools do no harm, but one missing name is enough to fail: resolve_control alone does
    // not do.
    if (REQUIRED_TOOLS.every((name) => names.includes(name))) return { ok: true };
    const message = 'DaVinci Resolve MCP is missing required tools';
    return { ok: false, code: 'unsupported-capability', message };
  },
  // This one answers directly, while the later phases answer with promises, as the interface asks.
  prepare: () => refuse('prepare'),
  edit: async () => refuse('edit'),
  render: async () => refuse('render'),
  collect: async () => refuse('collectOutputs', 'output-missing'),
};

function refuse(phase: string, code: BackendFailureCode = 'unsupported-capability'): EditingBackendFailure {
  return { backendId: id, code, message: `DaVinci Resolve ${phase} is not implemented in v1` };
}
