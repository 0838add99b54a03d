/*
 * Runs `BrowserProcess` on a shell script that starts the real browser only when given
 * `--do-not-de-elevate`, so a connection proves that the switch is passed.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { BrowserProcess } from './BrowserProcess';
import { findBrowser } from './findBrowser';

test.runIf(process.platform === 'linux')(
  'a browser that would start anew without the rights of an administrator stays the one that was started',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), 'administrator-'));
    const program = join(folder, 'browser');
    // Without the switch the script ends with 0, which `launch` retries until its deadline, then
    // throws; `exec` keeps the process and its pipes for the browser.
    const script = `#!/bin/sh\ncase "$*" in *--do-not-de-elevate*) exec "${findBrowser()}" "$@";; esac`;
    writeFileSync(program, script, { mode: 0o755 });
    const ignore = () => {};
    const browser = new BrowserProcess({
      program,
      profile: join(folder, 'profile'),
      headless: true,
      switches: [],
      log: ignore,
      onPopup: ignore,
      onOwnPage: ignore,
      onPageGone: ignore,
      onCrash: ignore,
      onQuit: ignore,
    });
    try {
      expect(await browser.connection()).toBeDefined();
    } finally {
      // Also after a failed expectation, so that no browser outlives the test.
      await browser.end();
    }
  },
);
