import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { markdownAsText } from './scripts/markdownAsText';

// Node reads this once, when the workers start: they trust the stand-ins that speak TLS.
process.env.NODE_EXTRA_CA_CERTS = fileURLToPath(
  new URL('tests/doubles/certificate/certificate.pem', import.meta.url),
);

/** How long a busy machine may take with what a test waits for. */
const expect = { poll: { timeout: 15_000 } };

/** A shared machine can stall at any moment. At one's own desk a shaky test shows itself. */
const retry = process.env.CI ? 1 : 0;

// Two projects, one run: unit tests beside the code, and the program as a user runs it.
export default defineConfig({
  test: {
    // Many tests provoke failures that the program writes down; only those of a failing test are worth reading.
    silent: 'passed-only',
    globalSetup: 'tests/temporaryFolder.ts',
    projects: [
      {
        plugins: [markdownAsText],
        test: {
          name: 'unit',
          include: ['{bridge,common,locales,main,platform,renderer,scripts,tests}/**/*.test.{ts,tsx}'],
          exclude: ['tests/e2e/**', '**/node_modules/**', '**/dist/**'],
          globalSetup: 'platform/compositor/test/buildOnce.ts',
          testTimeout: 20_000,
          hookTimeout: 60_000,
          expect,
          retry,
        },
      },
      {
        plugins: [markdownAsText],
        test: {
          name: 'e2e',
          include: ['tests/e2e/**/*.test.ts'],
          testTimeout: 90_000,
          hookTimeout: 90_000,
          expect: { poll: { timeout: 30_000 } },
          // Each file has studios, home folders and services of its own. More at once make a user's clicks late.
          maxWorkers: Math.max(1, Math.min(3, Math.floor(availableParallelism() / 2))),
          retry,
          // After the unit tests, which want the whole machine.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
