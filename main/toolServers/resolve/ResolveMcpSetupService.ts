/*
 * Unpacks the packaged tool server into the install root, runs its set-up, and works out a status
 * from the files, the settings and what is held in memory. Installing and repairing both end in
 * one private routine, which records a failure of its steps instead of throwing it and then takes
 * a fresh look. Each look combines its findings with the connection mode and the last failure kept
 * here. The mode comes from outside through a setter, so whoever runs the connection must report
 * its changes.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type {
  ResolveMcpCheck,
  ResolveMcpDiagnosis,
  ResolveMcpProgress,
  ResolveMcpReason,
  ResolveMcpRepairTarget,
  ResolveMcpStatus,
} from '../../../bridge';
import { messageOf, succeeds } from '../../../common/errors';
import { DEFAULT_RESOLVE_MCP_SETTINGS, type ResolveMcpSettings } from '../../../common/settings';
import { RESOLVE_PACKAGE } from '../../../platform/resolve';
import { getAppDir } from '../../folders';
import { getSettings, updateSettings } from '../../settings';
import {
  deriveResolveMcpStatus,
  isOutdated,
  type ResolveMcpFacts,
  type ResolveMcpRuntime,
} from './deriveResolveMcpStatus';
import { findBootstrapPython, findRuntimePython, ownPythonIn, PythonMissing } from './findPython';
import { launcherIn, runPackageSetup } from './resolvePackageCommand';
import { extractResolvePackage, ResolveMcpPackageError, readResolvePackage } from './resolvePackageFiles';

export type TellProgress = (progress: ResolveMcpProgress) => void;

const NEEDS_CONSENT = 'Resolve MCP consent is required before install';
const CANCELLED = 'Resolve MCP setup was cancelled';
/** Failures of the last connection. The next look at the state is the user's wish to try again. */
const CONNECTION_REASONS: readonly ResolveMcpReason[] = ['resolve_unavailable', 'sidecar_start_failed'];

/** Installs the tool server of DaVinci Resolve, and knows how things stand with it. */
export class ResolveMcpSetupService {
  private mode: ResolveMcpRuntime['mode'] = 'stopped';
  private failure: ResolveMcpRuntime['failure'];
  /** There while the package is being installed or repaired. */
  private setup: AbortController | undefined;
  /**
   * Undefined until the first look is done, and again after a look that finds no interpreter.
   */
  private pythonPath: string | undefined;

  /** `packageFolder` is where the studio's build has put the package. */
  constructor(
    private readonly packageFolder: string,
    readonly installRoot = join(getAppDir(), 'integrations', RESOLVE_PACKAGE.name),
  ) {}

  /** As the last look has found it. */
  getPythonPath(): string | undefined {
    return this.pythonPath;
  }

  setMode(mode: ResolveMcpRuntime['mode']): void {
    this.mode = mode;
  }

  setRuntimeError(reason: ResolveMcpReason, message: string): void {
    this.failure = { reason, message };
  }

  clearRuntimeError(): void {
    this.failure = undefined;
  }

  async acceptConsent(): Promise<void> {
    await changeSettings({ consentAccepted: true });
  }

  getStatus(): Promise<ResolveMcpStatus> {
    return this.look((facts, enabled) => this.describe(facts, enabled));
  }

  /** The status after a new look, in which failures whose cause has gone are forgotten. */
  recheck(): Promise<ResolveMcpStatus> {
    return this.look((facts, enabled) => {
      const reason = this.failure?.reason;
      // A cancelled set-up fits neither case, so it stays visible through a recheck. A missing
      // Python is forgotten as soon as the look has found an interpreter.
      if (reason && (isOutdated(reason, facts) || CONNECTION_REASONS.includes(reason)))
        this.clearRuntimeError();
      return this.describe(facts, enabled);
    });
  }

  async diagnoseEnvironment(): Promise<ResolveMcpDiagnosis> {
    // The archive is read only here and before a set-up. An ordinary look leaves its integrity
    // "unknown", which neither confirms nor clears a recorded integrity failure.
    const isPackageValid = await succeeds(readResolvePackage(this.packageFolder));
    return this.look((found, enabled) => {
      const facts = {
        ...found,
        packageIntegrity: isPackageValid ? ('valid' as const) : ('invalid' as const),
      };
      const check = (
        id: ResolveMcpCheck['id'],
        passed: unknown,
        [good, bad]: [string, string],
        repairTarget: ResolveMcpRepairTarget,
      ): ResolveMcpCheck =>
        passed ? { id, status: 'pass', detail: good } : { id, status: 'fail', detail: bad, repairTarget };
      const checks = [
        check(
          'managedPackage',
          isPackageValid,
          ['Packaged Resolve MCP archive verified', 'Packaged Resolve MCP archive failed verification'],
          'package',
        ),
        check(
          'launcher',
          facts.launcherPresent,
          ['Managed launcher is present', 'Managed launcher is missing'],
          'launcher',
        ),
        check('python', facts.pythonPath, [facts.pythonPath ?? '', new PythonMissing().message], 'venv'),
      ];
      return { status: this.describe(facts, enabled), checks };
    });
  }

  async install(tell: TellProgress): Promise<ResolveMcpStatus> {
    await requireConsent();
    return this.setUp(tell, 'setup', 'Extracting managed Resolve MCP package');
  }

  async repairTargets(targets: ResolveMcpRepairTarget[], tell: TellProgress): Promise<ResolveMcpStatus> {
    if (targets.length === 0) return this.getStatus();
    await requireConsent();
    // The widest repair wins, since one run covers the rest: ['venv', 'launcher'] unpacks the
    // archive and then runs the set-up, while ['venv'] runs the set-up on the files already there.
    if (targets.includes('package'))
      return this.setUp(tell, 'repair', 'Extracting managed Resolve MCP package');
    if (targets.includes('launcher'))
      return this.setUp(tell, 'repair', 'Restoring managed Resolve MCP launcher');
    return this.setUp(tell, 'repair');
  }

  /** Ends an installation or repair that is under way. */
  cancelInstall(): void {
    // Without a set-up under way this does nothing. The outcome comes through the promise of the
    // install or repair itself.
    this.setup?.abort(new Error(CANCELLED));
  }

  /** A failure is recorded, and shows in the status. The package is only unpacked where `extraction` says so. */
  private async setUp(
    tell: TellProgress,
    work: 'setup' | 'repair',
    extraction?: string,
  ): Promise<ResolveMcpStatus> {
    // This check and the assignment below have no await between them, so two callers cannot both
    // get past. The throw stands outside the try: it reaches the second caller and leaves the
    // record of the running set-up alone.
    if (this.setup) throw new Error('Resolve MCP setup is already in progress');
    const setup = new AbortController();
    const { signal } = setup;
    const { installRoot } = this;
    this.setup = setup;
    this.clearRuntimeError();
    try {
      tell({ phase: 'checking', message: 'Verifying packaged Resolve MCP' });
      // Archive and interpreter are both settled before unpacking, so a damaged package or a
      // missing Python leaves the existing folder untouched.
      const archive = await readResolvePackage(this.packageFolder);
      // Not the package's own interpreter: that one lives inside the folder which unpacking
      // replaces.
      const pythonPath = await findBootstrapPython();
      if (extraction) {
        tell({ phase: 'installing', message: extraction });
        await extractResolvePackage(archive, installRoot);
      }
      // Unpacking has replaced the whole folder, with the environment that was in it.
      tell({ phase: 'installing', message: 'Running managed Resolve MCP setup' });
      await runPackageSetup({ installRoot, pythonPath }, signal);
      tell({ phase: 'verifying', message: 'Verifying managed Resolve MCP files' });
      const launcher = launcherIn(installRoot);
      // A set-up that ends without an error but leaves no launcher counts as failed too, with the
      // reason "setup_failed".
      if (!existsSync(launcher)) throw new Error(`Managed launcher missing after ${work}: ${launcher}`);
      tell({ phase: 'finishing', message: 'Saving Resolve MCP settings' });
      await changeSettings({ consentAccepted: true, installRoot, upstreamVersion: RESOLVE_PACKAGE.version });
    } catch (error) {
      this.setRuntimeError(...explain(error, signal));
    } finally {
      // Has to come before the status below, which would otherwise still read "installing".
      this.setup = undefined;
    }
    return this.getStatus();
  }

  private async look<Answer>(answer: (facts: ResolveMcpFacts, enabled: boolean) => Answer): Promise<Answer> {
    const { consentAccepted, enabled } = await readSettings();
    const { installRoot } = this;
    this.pythonPath = await findRuntimePython(installRoot).catch(() => undefined);
    const facts: ResolveMcpFacts = {
      consentAccepted,
      installRoot,
      launcherPresent: existsSync(launcherIn(installRoot)),
      isSetUp: existsSync(ownPythonIn(installRoot)),
      pythonPath: this.pythonPath,
      packageIntegrity: 'unknown',
    };
    // `answer` runs without a further wait, so mode and failure are read as they stand after the
    // look, not as they were when it began.
    return answer(facts, enabled);
  }

  private describe(facts: ResolveMcpFacts, enabled: boolean): ResolveMcpStatus {
    const { mode, failure } = this;
    return deriveResolveMcpStatus(facts, { installing: this.setup !== undefined, mode, failure }, enabled);
  }
}

function explain(error: unknown, signal: AbortSignal): [ResolveMcpReason, string] {
  // Asked first, because an aborted run may surface as any kind of error: whatever is thrown after
  // the abort counts as cancelled.
  if (signal.aborted) return ['cancelled', CANCELLED];
  if (error instanceof ResolveMcpPackageError || error instanceof PythonMissing) {
    return [error.reason, error.message];
  }
  return ['setup_failed', messageOf(error)];
}

async function requireConsent(): Promise<void> {
  if (!(await readSettings()).consentAccepted) throw new Error(NEEDS_CONSENT);
}

async function readSettings(): Promise<ResolveMcpSettings> {
  return { ...DEFAULT_RESOLVE_MCP_SETTINGS, ...(await getSettings()).resolveMcp };
}

export async function changeSettings(fields: Partial<ResolveMcpSettings>): Promise<void> {
  // Defaults come first, stored values over them, `fields` last: storing consent where enabled is
  // already true keeps it true. The merge happens inside the update, on the settings handed to it,
  // rather than on a copy read earlier.
  await updateSettings((settings) => ({
    ...settings,
    resolveMcp: { ...DEFAULT_RESOLVE_MCP_SETTINGS, ...settings.resolveMcp, ...fields },
  }));
}
