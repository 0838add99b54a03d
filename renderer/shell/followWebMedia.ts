import { useSettingsStore } from '../stores';
import { useWebMediaHosts } from '../widgets';

/** Keeps in mind from which hosts texts and canvases show media. */
export function followWebMedia(): void {
  const { webMedia } = globalThis.appBridge ?? {};
  if (!webMedia) return;
  const take = (hosts: readonly string[]) => useWebMediaHosts.setState({ hosts });
  const ask = async () => {
    const answer = await webMedia.listHosts().catch(() => undefined);
    if (answer?.success) take(answer.data);
  };
  useWebMediaHosts.setState({
    async allow(addresses) {
      const answer = await webMedia.allow(addresses).catch(() => undefined);
      if (answer?.success) take(answer.data);
    },
  });
  webMedia.onHosts(({ hosts }) => take(hosts));
  void ask();
  // The gateway is one of them, and so are those of the voices' samples.
  useSettingsStore.subscribe(({ settings }, before) => {
    if (settings?.newApi !== before.settings?.newApi) void ask();
  });
}
