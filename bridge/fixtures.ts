import { createAppBridge } from './appBridge';

/** The channels that the members of the bridge ask and listen on, learnt by calling each of them. */
export function channelsOfTheBridge(): { asked: string[]; heard: string[] } {
  const asked: string[] = [];
  const heard: string[] = [];
  const bridge = createAppBridge({
    platform: 'linux',
    request: async (channel) => void asked.push(channel),
    on(channel) {
      heard.push(channel);
      return () => undefined;
    },
    getPathForFile: () => '',
  });
  const callAll = (members: object) => {
    for (const member of Object.values(members)) {
      if (typeof member === 'object') callAll(member);
      else if (typeof member === 'function') member('all', () => undefined);
    }
  };
  callAll(bridge);
  return { asked, heard };
}
