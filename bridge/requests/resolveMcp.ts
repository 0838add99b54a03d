import type { IpcResult } from '../envelope';

/** Why DaVinci Resolve cannot be reached. */
export type ResolveMcpReason =
  | 'python_missing'
  | 'package_integrity_failed'
  | 'setup_failed'
  | 'resolve_unavailable'
  | 'sidecar_start_failed'
  | 'cancelled';

export type ResolveMcpAction =
  'acceptConsent' | 'install' | 'recheck' | 'start' | 'diagnose' | 'repair' | 'cancel';

/** How far the connection to DaVinci Resolve has come. */
export interface ResolveMcpStatus {
  state: 'not_installed' | 'installing' | 'configured' | 'connecting' | 'running' | 'error';
  reason?: ResolveMcpReason;
  /** The user's switch. */
  enabled: boolean;
  /** Where its tool server is installed, or would be. */
  installRoot: string;
  pythonPath?: string;
  sidecarRunning: boolean;
  lastError?: string;
  /** What a window may offer now, in this order. */
  availableActions: ResolveMcpAction[];
}

export type ResolveMcpRepairTarget = 'package' | 'launcher' | 'venv';

export interface ResolveMcpCheck {
  id: 'managedPackage' | 'launcher' | 'python' | 'mcpConnection' | 'resolveProbe';
  status: 'pass' | 'fail' | 'skipped';
  detail: string;
  repairTarget?: ResolveMcpRepairTarget;
}

export interface ResolveMcpDiagnosis {
  status: ResolveMcpStatus;
  checks: ResolveMcpCheck[];
}

export interface ResolveMcpProgress {
  phase: 'checking' | 'downloading' | 'installing' | 'verifying' | 'finishing';
  message: string;
}

type StatusRequest = { ask: undefined; answer: IpcResult<ResolveMcpStatus> };

export interface ResolveMcpRequests {
  'resolve-mcp:getStatus': StatusRequest;
  /** A failed installation is a good answer, whose status says so. */
  'resolve-mcp:install': StatusRequest;
  'resolve-mcp:cancelInstall': { ask: undefined; answer: IpcResult<{ cancelled: true }> };
  'resolve-mcp:recheck': StatusRequest;
  'resolve-mcp:acceptConsent': { ask: undefined; answer: IpcResult<{ accepted: true }> };
  'resolve-mcp:start': StatusRequest;
  'resolve-mcp:setEnabled': { ask: { enabled: boolean }; answer: IpcResult<ResolveMcpStatus> };
  /** Also turns the user's switch off. */
  'resolve-mcp:stop': { ask: undefined; answer: IpcResult<{ stopped: true }> };
  'resolve-mcp:repair': StatusRequest;
  'resolve-mcp:diagnose': { ask: undefined; answer: IpcResult<ResolveMcpDiagnosis> };
  'resolve-mcp:getLogs': { ask: undefined; answer: IpcResult<{ logs: string[] }> };
}
