import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { type McpServerConfig, RESOLVE_MCP_SERVER_NAME } from '../../../common/settings';
import { RESOLVE_PACKAGE } from '../../../platform/resolve';

// How the installed package is called: once to set it up, and then as a tool server.

interface Installation {
  installRoot: string;
  pythonPath: string;
}

export const launcherIn = (installRoot: string) => join(installRoot, RESOLVE_PACKAGE.launcher);

const environmentFor = ({ installRoot, pythonPath }: Installation) => ({
  DAVINCI_RESOLVE_MCP_INSTALL_ROOT: installRoot,
  DAVINCI_RESOLVE_MCP_PYTHON: pythonPath,
  DAVINCI_RESOLVE_MCP_UPDATE_CHECK: '0',
  DAVINCI_RESOLVE_MCP_UPDATE_MODE: 'never',
});

/** Tell where DaVinci Resolve is installed. A tool server inherits little more than HOME and PATH. */
const RESOLVE_VARIABLES = ['RESOLVE_SCRIPT_API', 'RESOLVE_SCRIPT_LIB', 'PROGRAMDATA'];

/** The entry of the tool server. It is not connected with the others at the start: `ResolveMcpManager` does that. */
export function buildResolveMcpServerConfig(
  installation: Installation,
  command = process.execPath,
): McpServerConfig {
  const inherited = RESOLVE_VARIABLES.flatMap((name) => {
    const value = process.env[name];
    return value ? [[name, value]] : [];
  });
  return {
    name: RESOLVE_MCP_SERVER_NAME,
    transport: 'stdio',
    command,
    args: JSON.stringify([launcherIn(installation.installRoot), 'server']),
    builtin: true,
    enabled: false,
    env: { ...environmentFor(installation), ...Object.fromEntries(inherited) },
  };
}

/** Sets the unpacked package up. Resolves when its process has ended, also one that was cancelled. */
export async function runPackageSetup(installation: Installation, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted();
  const args = [launcherIn(installation.installRoot), 'setup', '--clients', 'manual'];
  const child = spawn(process.execPath, args, {
    env: { ...process.env, ...environmentFor(installation) },
    stdio: ['ignore', 'ignore', 'pipe'],
    windowsHide: true,
  });
  child.stderr.on('data', (text) => console.warn('[Resolve MCP] Setup:', String(text).trim()));
  const cancel = () => void child.kill();
  signal.addEventListener('abort', cancel);
  try {
    const code = await new Promise((resolve, reject) => child.on('error', reject).on('close', resolve));
    signal.throwIfAborted();
    if (code !== 0) throw new Error(`Resolve MCP setup exited with code ${code}`);
  } finally {
    signal.removeEventListener('abort', cancel);
  }
}
