import { existsSync, mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startProgram, type TestProgram } from '../../platform/desktop/testing';

const dist = process.env.TESSALOOM_DIST ?? join(import.meta.dirname, '../../dist');

export const programFile = join(dist, 'main/start.js');

/** The doubles themselves do. */
interface StudioOptions {
  home: string;
  env?: Record<string, string>;
  /** Begins with the introduction, as on the first day. Else an empty home is that of a user who has seen it. */
  isFirstStart?: boolean;
}

/** Starts the built program without a display, in a home folder of its own. */
export function startStudio({ home, env, isFirstStart }: StudioOptions): Promise<TestProgram> {
  if (!isFirstStart) skipIntroduction(home);
  return startProgram({
    args: [programFile],
    home,
    environment: { TESSALOOM_SERVICES_FILE: withoutBrowserControl(), ...env },
  });
}

function skipIntroduction(home: string): void {
  const folder = join(home, '.tessaloom');
  const file = join(folder, 'settings.json');
  if (existsSync(file)) return;
  mkdirSync(folder, { recursive: true });
  writeFileSync(file, JSON.stringify({ onboardingCompleted: true }));
}

/** Studios that run side by side would fight for the port at which the user's browser is reached. */
function withoutBrowserControl(): string {
  const file = join(mkdtempSync(join(tmpdir(), 'services-')), 'services.json');
  writeFileSync(file, JSON.stringify({ browserControlPort: 0 }));
  return file;
}
