import { createAppBridge, type Events, type Requests } from '../bridge';

type Answers = {
  [Channel in keyof Requests]?:
    | Requests[Channel]['answer']
    | ((
        payload: Requests[Channel]['ask'],
      ) => Requests[Channel]['answer'] | Promise<Requests[Channel]['answer']>);
};

/**
 * Gives the page a bridge whose other side is a table of answers. A request without one fails, as it would
 * without a handler; `asked` holds all of them in order.
 */
export function installTestBridge(answers: Answers = {}) {
  const asked: [channel: string, payload: unknown][] = [];
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  const table: Answers = { ...answers };

  globalThis.appBridge = createAppBridge({
    platform: 'linux',
    getPathForFile: () => '',
    async request(channel, payload) {
      asked.push([channel, payload]);
      const answer = (table as Record<string, unknown>)[channel];
      if (answer === undefined) throw new Error(`No handler for "${channel}"`);
      return structuredClone(typeof answer === 'function' ? await answer(payload) : answer);
    },
    on(channel, listener) {
      const all = listeners.get(channel) ?? new Set();
      listeners.set(channel, all.add(listener));
      return () => all.delete(listener);
    },
  });

  return {
    asked,
    /** Other answers from now on. */
    answer: (changed: Answers) => Object.assign(table, changed),
    send<Channel extends keyof Events>(channel: Channel, payload: Events[Channel]) {
      for (const listener of listeners.get(channel) ?? []) listener(payload);
    },
    /** How many listen to an event. */
    listening: (channel: keyof Events) => listeners.get(channel)?.size ?? 0,
  };
}
