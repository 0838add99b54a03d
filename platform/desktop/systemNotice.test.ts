import { chmodSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { showSystemNotice } from './systemNotice';

const folder = mkdtempSync(join(tmpdir(), 'notice-'));

test.runIf(process.platform === 'linux')(
  'a notice without a window is shown, and its click heard',
  async () => {
    // Plays the system's helper: writes down what it is given, and is clicked at once.
    writeFileSync(
      join(folder, 'notify-send'),
      `#!/bin/sh\nprintf '%s|' "$@" > '${folder}/shown'\necho default\n`,
    );
    chmodSync(join(folder, 'notify-send'), 0o755);
    vi.stubEnv('PATH', [folder, process.env.PATH].join(delimiter));
    const clicked = vi.fn();
    await showSystemNotice('--help', 'Film <1> & more', clicked);
    // A slow helper counts as shown before its click is heard.
    await vi.waitFor(() => expect(clicked).toHaveBeenCalledOnce());
    expect(readFileSync(join(folder, 'shown'), 'utf8')).toContain('|--|--help|Film &lt;1> &amp; more|');
    vi.stubEnv('PATH', '');
    await expect(showSystemNotice('a', 'b')).rejects.toThrow('Notifications are not supported');
    vi.unstubAllEnvs();
  },
);
