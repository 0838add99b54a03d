/*
 * Lets the windows list the allowed media hosts and allow those of given addresses. Allowing
 * follows each address to where it leads, stores the hosts met on the way, and answers with the
 * full list. Changes of the list go out to the windows.
 */
import { IPC_CHANNELS, ipcOk } from '../../bridge';
import { answer, registerIpcHandler, sendToAllWindows } from '../requests';
import { findHostsOnTheWay } from './fetchWebMedium';
import { allowWebMediaHosts, findWebMediaHosts, onWebMediaHosts } from './webMediaHosts';

/** More than any text shows. */
const MOST_ADDRESSES = 500;

export function registerWebMediaHandlers(): void {
  const { webMedia } = IPC_CHANNELS;
  registerIpcHandler(
    webMedia.listHosts,
    answer('Failed to read the allowed hosts', async () => ipcOk((await findWebMediaHosts()).all)),
  );
  registerIpcHandler(
    webMedia.allow,
    answer('Failed to allow these hosts', async (addresses) => {
      // The cut comes before the filter, so addresses of other schemes count towards the 500 too.
      const media = addresses.slice(0, MOST_ADDRESSES).filter((address) => /^https?:/i.test(address));
      // One of each host tells where its files lie.
      const byHost = new Map(
        media
          .filter((address) => URL.canParse(address))
          .map((address) => [new URL(address).host, new URL(address)]),
      );
      // A host whose request fails still comes back by name, as findHostsOnTheWay swallows that
      // error.
      const hosts = await Promise.all([...byHost.values()].map(findHostsOnTheWay));
      await allowWebMediaHosts(hosts.flat());
      return ipcOk((await findWebMediaHosts()).all);
    }),
  );
  onWebMediaHosts((hosts) => sendToAllWindows(webMedia.onHosts, { hosts }));
}
