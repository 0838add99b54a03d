/*
 * On Linux, starts a browser through a shell script that passes its arguments on only when the
 * flag against restarting without rights is among them.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { findBrowsers } from './findBrowsers';
import { launchBrowser } from './launchBrowser';

test.runIf(process.platform === 'linux')(
  'a browser that would start anew without the rights of an administrator stays the one that was started',
  async () => {
    const scratch = mkdtempSync(join(tmpdir(), 'administrator-'));
    const program = join(scratch, 'browser');
    // With no match the script ends at once and the launch fails; exec keeps the process and its
    // open pipe.
    const script = `#!/bin/sh\ncase "$*" in *--do-not-de-elevate*) exec "${findBrowsers()[0]}" "$@";; esac`;
    writeFileSync(program, script, { mode: 0o755 });
    const browser = await launchBrowser({ program, scratch });
    expect(browser.connected).toBe(true);
    await browser.close();
  },
);
