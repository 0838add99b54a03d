import type { ResolveMcpAction, ResolveMcpReason, ResolveMcpStatus } from '../../../bridge';

/** What a look at this machine has found. */
export interface ResolveMcpFacts {
  consentAccepted: boolean;
  installRoot: string;
  launcherPresent: boolean;
  /** The package has its own Python environment. Without one it may still run with another. */
  isSetUp: boolean;
  pythonPath?: string;
  /** "unknown" unless the packed archive was checked in the same look. */
  packageIntegrity: 'valid' | 'invalid' | 'unknown';
}

/** What has happened since the program was started. */
export interface ResolveMcpRuntime {
  installing: boolean;
  mode: 'stopped' | 'connecting' | 'running';
  failure?: ResolveMcpFailure;
}

export interface ResolveMcpFailure {
  reason: ResolveMcpReason;
  message: string;
}

/** Whether the facts show that the cause of an earlier failure has gone. */
export function isOutdated(reason: ResolveMcpReason, facts: ResolveMcpFacts): boolean {
  switch (reason) {
    case 'python_missing':
      return facts.pythonPath !== undefined;
    case 'package_integrity_failed':
      return facts.packageIntegrity === 'valid';
    case 'setup_failed':
      // The files alone show nothing: they are there before the set-up begins.
      return (
        facts.isSetUp && facts.launcherPresent && facts.pythonPath !== undefined && facts.consentAccepted
      );
    default:
      return false;
  }
}

export function deriveResolveMcpStatus(
  facts: ResolveMcpFacts,
  { installing, mode, failure }: ResolveMcpRuntime,
  enabled: boolean,
): ResolveMcpStatus {
  const { consentAccepted, installRoot, launcherPresent, pythonPath } = facts;
  const status = (
    state: ResolveMcpStatus['state'],
    availableActions: ResolveMcpAction[],
    reason?: ResolveMcpReason,
  ): ResolveMcpStatus => ({
    state,
    ...(reason && { reason }),
    enabled,
    installRoot,
    ...(pythonPath && { pythonPath }),
    sidecarRunning: state === 'running',
    ...(state === 'error' && failure && { lastError: failure.message }),
    availableActions,
  });
  const missing = pythonPath ? undefined : 'python_missing';
  const standing = failure && !isOutdated(failure.reason, facts) ? failure.reason : undefined;

  if (installing) return status('installing', ['cancel']);
  if (mode === 'running') return status('running', ['diagnose', 'repair']);
  if (mode === 'connecting') return status('connecting', ['diagnose']);
  if (!consentAccepted) return status('not_installed', ['acceptConsent'], missing);
  if (!launcherPresent) {
    if (standing === 'package_integrity_failed') return status('error', actionsFor(standing), standing);
    return status('not_installed', pythonPath ? ['install'] : ['acceptConsent', 'recheck'], missing);
  }
  if (missing) return status('error', ['recheck', 'diagnose'], missing);
  if (facts.packageIntegrity === 'invalid') {
    return status('error', ['diagnose', 'repair'], 'package_integrity_failed');
  }
  if (standing) return status('error', actionsFor(standing), standing);
  return status('configured', ['start', 'diagnose', 'repair']);
}

/** How the user gets on from a failure: what helps most comes first. */
function actionsFor(reason: ResolveMcpReason): ResolveMcpAction[] {
  switch (reason) {
    case 'cancelled':
    case 'setup_failed':
      return ['repair', 'diagnose'];
    case 'python_missing':
    case 'resolve_unavailable':
      return ['recheck', 'diagnose'];
    default:
      return ['diagnose', 'repair'];
  }
}
