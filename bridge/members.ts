import type { EventPayload, Events, FileWatcherScope } from './events';
import type { AnswerOf, AskOf, Requests } from './requests';

/** What the bridge needs of the window it runs in. */
export interface BridgeTransport {
  platform: 'darwin' | 'win32' | 'linux';
  request(channel: string, ...payload: unknown[]): Promise<unknown>;
  on(channel: string, listener: (payload: unknown) => void): () => void;
  getPathForFile(file: File): string;
}

/** A member of `appBridge`: its channel, and the function that a window gets for it. */
export class Member<Channel extends string, Call> {
  constructor(
    readonly channel: Channel,
    readonly openFor: (page: BridgeTransport) => Call,
  ) {}
}

/** A member without a payload type may be called with nothing. */
type Ask<C extends keyof Requests> =
  undefined extends AskOf<C>
    ? (payload?: AskOf<C>) => Promise<AnswerOf<C>>
    : (payload: AskOf<C>) => Promise<AnswerOf<C>>;

const request = <C extends keyof Requests>(page: BridgeTransport, channel: C, ...payload: unknown[]) =>
  page.request(channel, ...payload) as Promise<AnswerOf<C>>;

/** Passes its first argument on. */
export const ask = <C extends keyof Requests>(channel: C) =>
  new Member(
    channel,
    (page) => ((...payload: unknown[]) => request(page, channel, ...payload.slice(0, 1))) as Ask<C>,
  );

/** Sends an empty record when called with nothing. */
export const askRecord = <C extends keyof Requests>(channel: C) =>
  new Member(
    channel,
    (page) => (payload?: Partial<NonNullable<AskOf<C>>>) => request(page, channel, payload ?? {}),
  );

/** Sends no payload, whatever it is called with: it often stands directly as a click's handler. */
export const askPlain = <C extends keyof Requests>(channel: C) =>
  new Member(
    channel,
    (page) =>
      (..._ignored: unknown[]) =>
        request(page, channel),
  );

/** Sends two texts. */
export const askTwo = <C extends keyof Requests>(channel: C) =>
  new Member(channel, (page) => (first: string, second: string) => request(page, channel, first, second));

/** Takes an address and sends it in a record. */
export const askUrl = <C extends keyof Requests>(channel: C) =>
  new Member(channel, (page) => (url: string) => request(page, channel, { url }));

/** Calls a listener with each event, until the function that it answers is called. */
export const on = <C extends keyof Events>(channel: C) =>
  new Member(
    channel,
    (page) =>
      (listener: (payload: EventPayload<C>) => void): (() => void) =>
        page.on(channel, (payload) => listener(payload as EventPayload<C>)),
  );

/** The same for changes of files, of the named scopes only. */
export const onScopes = <C extends 'file:watcher:changed'>(channel: C) =>
  new Member(
    channel,
    (page) =>
      (scopes: 'all' | readonly FileWatcherScope[], listener: (change: Events[C]) => void): (() => void) =>
        on(channel).openFor(page)((payload) => {
          const change = payload as Events[C];
          if (scopes === 'all' || change.scopes.some((scope) => scopes.includes(scope))) listener(change);
        }),
  );
