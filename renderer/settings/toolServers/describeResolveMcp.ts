/*
 * Maps a status, an optional progress and a loading flag to all that the row shows: sign, text
 * keys, share of the bar, offers and the action that leads on. It calls nothing outside and keeps
 * no state. A few flags are derived first and read by nearly all the answers, so a change to one
 * of them moves several at once. In the two key functions the first match wins, which makes the
 * order of their tests part of the rules.
 */
import type { ResolveMcpProgress, ResolveMcpReason, ResolveMcpStatus } from '../../../bridge';

interface Shown {
  status: ResolveMcpStatus;
  progress?: ResolveMcpProgress;
  loading: boolean;
}

/**
 * A reason without an entry falls back to the general words, and lets the status's own last error
 * through.
 */
const REASON_KEYS: Partial<Record<ResolveMcpReason, string>> = {
  python_missing: 'onboarding.step1.resolveMcpPythonMissing',
  package_integrity_failed: 'onboarding.step1.resolveMcpIntegrityFailed',
  resolve_unavailable: 'onboarding.step1.resolveMcpUnavailable',
  cancelled: 'onboarding.step1.resolveMcpCancelled',
};

/** The phases of a set-up: their words, and how far the bar has come. */
const PHASES: Record<ResolveMcpProgress['phase'], [textKey: string, share: number]> = {
  checking: ['settings.resolveMcpProgressChecking', 0.2],
  downloading: ['settings.resolveMcpProgressDownloading', 0.4],
  installing: ['settings.resolveMcpProgressInstalling', 0.65],
  verifying: ['settings.resolveMcpProgressVerifying', 0.85],
  finishing: ['settings.resolveMcpProgressFinishing', 1],
};

/** What the user reads of the connection to DaVinci Resolve, and what is offered; texts are keys. */
export function describeResolveMcp({ status, progress, loading }: Shown) {
  const { state, reason, availableActions } = status;
  const can = (action: ResolveMcpStatus['availableActions'][number]) => availableActions.includes(action);
  // Progress counts as installing even when the state does not say so yet, but no longer once it
  // is 'running', so leftover progress cannot hide a working connection.
  const isInstalling = state === 'installing' || (progress !== undefined && state !== 'running');
  const isRunning = state === 'running';
  const hasFailed = state === 'error';
  const lacksPython = reason === 'python_missing';
  const isSetUp = isRunning || state === 'configured' || state === 'connecting';
  // Missing Python rules out the install even where the status offers it: 'not_installed' with
  // 'python_missing' gives a recheck instead.
  const isInstallable =
    !isInstalling &&
    !isSetUp &&
    !lacksPython &&
    (state === 'not_installed' || can('install') || can('acceptConsent'));
  // An install without progress gets general words and a share of 0.3; in the phase 'downloading'
  // it would be 0.4.
  const [phaseKey, share] = (progress && PHASES[progress.phase]) ?? ['onboarding.step1.installing', 0.3];

  function stateKey(): string {
    if (loading && state !== 'connecting') return 'onboarding.step1.checking';
    if (isInstalling) return phaseKey;
    if (isRunning) return 'onboarding.step1.resolveMcpRunning';
    if (state === 'connecting') return 'tray.mcpServerStatus.connecting';
    if (state === 'configured') return 'onboarding.step1.resolveMcpConfigured';
    // Reached after the running, connecting and configured states, so a reason that is still set
    // does not replace their words.
    const reasonKey = reason && REASON_KEYS[reason];
    if (reasonKey) return reasonKey;
    return hasFailed ? 'onboarding.step1.resolveMcpError' : 'onboarding.step1.resolveMcpNotInstalled';
  }

  function hintKey(): string | undefined {
    // While checking or installing, the state's words stand alone.
    if (loading || isInstalling) return undefined;
    if (lacksPython) return 'settings.resolveMcpHintPython';
    if (isInstallable) return 'settings.resolveMcpHintInstall';
    if (state === 'configured') return 'settings.resolveMcpHintStart';
    if (isRunning) return 'settings.resolveMcpHintRunning';
    // Where nothing can be repaired, the state itself says what to do.
    return hasFailed && can('repair') ? 'settings.resolveMcpHintError' : undefined;
  }

  // For example, an idle 'error' with no reason and 'repair' as its one available action gives the
  // sign 'failed', the last error, and the offers repair, diagnose and log, with repair leading
  // on. Were 'recheck' available too, it would lead instead, as it is tested before the failure.
  return {
    sign: isRunning
      ? ('connected' as const)
      : isInstalling || state === 'connecting'
        ? ('connecting' as const)
        : hasFailed
          ? ('failed' as const)
          : state === 'not_installed'
            ? ('absent' as const)
            : ('off' as const),
    stateKey: stateKey(),
    hintKey: hintKey(),
    share: isInstalling ? share : undefined,
    /** Where our own words say what to do, it would only say so again. */
    lastError: hasFailed && !(reason && REASON_KEYS[reason]) ? status.lastError : undefined,
    offers: {
      install: isInstallable,
      recheck: !isInstalling && (isInstallable || lacksPython || can('recheck')),
      cancel: isInstalling,
      repair: !isInstalling && !isInstallable && can('repair'),
      diagnose: !isInstalling && (isRunning || state === 'configured' || hasFailed),
      log: !isInstalling && (isRunning || hasFailed),
    },
    /** The one that leads on: the others are quiet beside it. */
    next: isInstallable
      ? 'install'
      : lacksPython || can('recheck')
        ? 'recheck'
        : hasFailed
          ? 'repair'
          : undefined,
  };
}
