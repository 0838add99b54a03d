import { availableParallelism } from 'node:os';
import { fileURLToPath } from 'node:url';
import { defineConfig } from 'vitest/config';
import { markdownAsText } from './scripts/markdownAsText';

// Node reads this once, when the workers start: they trust the stand-ins that speak TLS.
process.env.NODE_EXTRA_CA_CERTS = fileURLToPath(
  new URL('tests/doubles/certificate/certificate.pem', import.meta.url),
);

/**
 * Limits only end what hangs: a busy machine may take its time. Tests set none of their own; those for what they
 * wait for are a little shorter, so that a failure names it.
 */
const patience = {
  setupFiles: ['tests/patience.ts', 'tests/homeOnWindows.ts'],
  expect: { poll: { timeout: Number(process.env.TEST_PATIENCE_MS ?? 120_000) } },
  testTimeout: 180_000,
  hookTimeout: 180_000,
};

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
          ...patience,
          retry,
        },
      },
      {
        plugins: [markdownAsText],
        test: {
          name: 'e2e',
          include: ['tests/e2e/**/*.test.ts'],
          ...patience,
          // Some make a whole film, and change it.
          testTimeout: 900_000,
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
