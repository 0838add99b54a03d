import { isHttpUrl } from './webAddresses';

/** Shows a web page in the system's browser; any other address is left alone. */
export async function openExternal(address: string): Promise<void> {
  if (isHttpUrl(address)) await appBridge.account.openExternal(address);
}
