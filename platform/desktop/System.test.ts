import { expect, test } from 'vitest';
import { system } from './System';

test.each(['file:///etc/passwd', 'javascript:alert(1)', 'smb://server/share', 'not an address'])(
  '%s is not handed to the operating system',
  async (address) => {
    await expect(system.openExternal(address)).rejects.toThrow(/not opened|Invalid URL/);
  },
);
