/*
 * Checks which addresses are refused, and the exact command line for the file manager of Windows.
 * On Linux a script named explorer.exe comes first in PATH while the platform reads as win32.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { system } from './System';

test.each(['file:///etc/passwd', 'javascript:alert(1)', 'smb://server/share', 'not an address'])(
  '%s is not handed to the operating system',
  async (address) => {
    await expect(system.openExternal(address)).rejects.toThrow(/not opened|Invalid URL/);
  },
);

test.runIf(process.platform === 'linux')(
  'the file manager of Windows shows paths with Chinese names, whatever it ends with',
  async () => {
    const folder = mkdtempSync(join(tmpdir(), '场景 '));
    const asked = join(folder, 'asked');
    // Appending keeps both calls for the last assertion. The exit code must not matter, because
    // startExplorer waits only for the spawn.
    const script = `#!/bin/sh\necho "$*" >> "${asked}"\nexit 1`;
    writeFileSync(join(folder, 'explorer.exe'), script, { mode: 0o755 });
    vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
    const platform = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
    try {
      await system.openPath(folder);
      await vi.waitFor(() => expect(readFileSync(asked, 'utf8')).toBe(`"${folder}"\n`));
      // The first call has created this file, and showInFolder refuses a path that does not exist.
      await system.showInFolder(asked);
      await vi.waitFor(() => expect(readFileSync(asked, 'utf8')).toBe(`"${folder}"\n/select,"${asked}"\n`));
    } finally {
      platform.mockRestore();
      vi.unstubAllEnvs();
    }
  },
);
