import type { ListPart } from '../SentLists';
import type { Codec, Frame } from './createCodec';
import type { DesktopPage } from './DesktopPage';

export interface PageConnection {
  platform: DesktopPage['platform'];
  /** Names the window and proves that the shell put this script into it. */
  parameters: string;
  /** The global name of the function that shows the shell which files were picked. */
  filesKey: string;
  /** The global name of a function whose words reach the shell before a page that is being closed is gone. */
  lastWordsKey: string;
  /** A title that stays whatever the page calls itself. */
  title?: string;
}

/**
 * The page's end of the messages, run before the page's own scripts. It travels as source text: nothing
 * outside the function may be named in it.
 */
export function runInPage(codec: Codec, connection: PageConnection): DesktopPage {
  type Listener = (payload: unknown) => void;
  type Request = [id: number, channel: string, ...payload: unknown[]];

  // A page on its way out may post this much itself; the rest is posted by the worker.
  const KEEPALIVE_BYTES = 60_000;
  // More than a pasted picture has. It is said in words when a window is closed.
  const MOST_SPOKEN_BYTES = 12_000_000;
  // An event that comes before its listener, while the page is still being built, waits this long for it.
  const EARLY_EVENTS_MS = 10_000;

  const born = Date.now();
  const visit = crypto.randomUUID();
  const parameters = `${connection.parameters}&visit=${visit}`;
  const postAddress = `${location.origin}/~shell/post?${parameters}`;
  const asked = new Map<
    number,
    /** `isSaid`: the shell knows of it whatever becomes of the socket. */
    { request: Request; isSaid?: boolean; resolve(value: unknown): void; reject(error: Error): void }
  >();
  const unsent: Frame[] = [];
  const listeners = new Map<string, Set<Listener>>();
  const earlyEvents = new Map<string, unknown[]>();
  /** The long lists of the last events, by channel and field. */
  const knownLists = new Map<string, unknown[]>();
  let lastId = 0;
  let leaving = false;
  /** The browser asks whether the page may go, and waits until it has said what it must. */
  let isAskedToGo = false;
  let keepaliveLeft = KEEPALIVE_BYTES;
  let socket: WebSocket;
  let worker: ServiceWorkerRegistration | undefined;
  const readyWorker = startWorker();

  // ---------------------------------------------------------------- messages

  function connect(): void {
    socket = new WebSocket(`ws://${location.host}/~shell/socket?${parameters}`);
    socket.binaryType = 'arraybuffer';
    socket.onopen = () => {
      for (const frame of unsent.splice(0)) socket.send(frame);
    };
    socket.onmessage = ({ data }) => {
      const [kind, ...rest] = codec.decode(data) as [string, ...never[]];
      received[kind]?.(...rest);
    };
    socket.onclose = () => {
      if (leaving) return;
      for (const { reject } of asked.values()) reject(new Error('The connection to the program was lost'));
      asked.clear();
      unsent.length = 0;
      setTimeout(connect, 500);
    };
  }

  function hearEvent(channel: string, payload: unknown): void {
    const audience = listeners.get(channel);
    if (audience) {
      for (const listener of [...audience]) hear(listener, payload);
    } else if (Date.now() - born < EARLY_EVENTS_MS) {
      earlyEvents.set(channel, [...(earlyEvents.get(channel) ?? []), payload]);
    }
  }

  const received: Record<string, (...rest: never[]) => void> = {
    answer: (id: number, value: unknown) => {
      asked.get(id)?.resolve(value);
      asked.delete(id);
    },
    error: (id: number, message: string) => {
      asked.get(id)?.reject(new Error(message));
      asked.delete(id);
    },
    event: hearEvent,
    change: (channel: string, payload: Record<string, unknown>, lists: Record<string, ListPart[]>) => {
      for (const [field, parts] of Object.entries(lists)) {
        const name = `${channel} ${field}`;
        const known = knownLists.get(name) ?? [];
        const list = parts.flatMap((part) => (Array.isArray(part) ? known.slice(...part) : [part.item]));
        knownLists.set(name, list);
        // A listener may sort what it gets.
        payload[field] = [...list];
      }
      hearEvent(channel, payload);
    },
    notice: async (id: string, { title, ...options }: NotificationOptions & { title: string }) => {
      try {
        const registration = await readyWorker;
        const data = `${postAddress}&notice=${id}`;
        await registration.showNotification(title, { ...options, icon: '/favicon.ico', data });
        tell('~noticed', id);
      } catch (error) {
        tell('~noticed', id, (error as Error).message);
      }
    },
    goodbye: () => {
      dispatchEvent(new PageTransitionEvent('pagehide'));
      tell('~goodbye');
    },
    title: keepTitle,
    badge: (picture: Uint8Array<ArrayBuffer> | undefined) => void drawBadge(picture),
  };

  function hear(listener: Listener, payload: unknown): void {
    // One failing listener must not keep the others from hearing.
    try {
      listener(payload);
    } catch (error) {
      reportError(error);
    }
  }

  function send(frame: Frame): void {
    if (socket.readyState === WebSocket.OPEN) socket.send(frame);
    else unsent.push(frame);
  }

  /** Tells the shell something without waiting for an answer. */
  function tell(channel: string, ...payload: unknown[]): void {
    send(codec.encode([0, channel, ...payload]));
  }

  async function ask(channel: string, ...payload: unknown[]): Promise<unknown> {
    const request: Request = [++lastId, channel, ...payload];
    const frame = codec.encode(request);
    return new Promise((resolve, reject) => {
      const isSaid = isAskedToGo && say(frame);
      asked.set(request[0], { request, isSaid, resolve, reject });
      if (leaving) post([[request[0], frame]]);
      else if (!isSaid) send(frame);
    });
  }

  /**
   * The socket dies with the page and takes with it what is still on the way. So a page that goes says its requests
   * where they come before its end, and also posts them: one that is only loaded anew has no last words. What comes
   * first counts. For what is posted only, a short word on the socket lets the shell wait.
   */
  function post(requests: [id: number, frame: Frame][]): void {
    const unsaid = requests.filter(([, frame]) => !say(frame));
    if (unsaid.length > 0) tell('~leaving', ...unsaid.map(([id]) => id));
    for (const [, frame] of requests) {
      const body = typeof frame === 'string' ? new TextEncoder().encode(frame) : frame;
      if (body.length <= keepaliveLeft || !worker?.active) {
        keepaliveLeft -= body.length;
        fetch(postAddress, { method: 'POST', keepalive: body.length <= KEEPALIVE_BYTES, body }).catch(
          () => {},
        );
      } else {
        worker.active.postMessage({ address: postAddress, frame: body });
      }
    }
  }

  /** False for what cannot be said in words. */
  function say(frame: Frame): boolean {
    const sayLast = Reflect.get(window, connection.lastWordsKey) as ((words: string) => void) | undefined;
    const words = typeof frame === 'string' ? frame : asWords(frame);
    if (!sayLast || !words) return false;
    sayLast(`${visit} ${words}`);
    return true;
  }

  /** Nothing where it would take too much of the half second that the page has left: older browsers are slow at it. */
  function asWords(bytes: Uint8Array & { toBase64?(): string }): string | undefined {
    return bytes.length < MOST_SPOKEN_BYTES ? bytes.toBase64?.() : undefined;
  }

  // From `pagehide` on a page has half a second, which is too short on a busy machine. So it says everything here
  // already. It may stay all the same, as after a press on a "mailto:" link: then it goes on as before.
  addEventListener('beforeunload', () => {
    isAskedToGo = true;
    // First, since what follows may build on it.
    for (const one of asked.values()) one.isSaid ||= say(codec.encode(one.request));
    // A name that is being typed is kept when its field is left.
    (document.activeElement as HTMLElement | null)?.blur();
    dispatchEvent(new PageTransitionEvent('pagehide'));
    // Listeners may have a promise to wait for before they ask.
    setTimeout(() => {
      isAskedToGo = false;
    });
  });
  // The first listener of all, so that requests of the page's own `pagehide` listeners are posted too.
  addEventListener(
    'pagehide',
    ({ isTrusted }) => {
      // A mere good-bye: what the page has to say now still goes over the socket.
      if (!isTrusted) return;
      tellState();
      leaving = true;
      const unsaid = [...asked.values()].filter(({ isSaid }) => !isSaid);
      if (unsaid.length > 0) post(unsaid.map(({ request }) => [request[0], codec.encode(request)]));
    },
    { capture: true },
  );
  addEventListener('pageshow', () => {
    leaving = false;
  });

  // ---------------------------------------------------------------- window

  let toldState = '';
  function tellState(): void {
    const state = { x: screenX, y: screenY, width: outerWidth, height: outerHeight };
    const facts = [state, document.hasFocus(), document.visibilityState === 'hidden'] as const;
    if (toldState === JSON.stringify(facts)) return;
    toldState = JSON.stringify(facts);
    tell('~state', ...facts);
  }
  for (const event of ['resize', 'focus', 'blur', 'load']) addEventListener(event, tellState);
  document.addEventListener('visibilitychange', tellState);
  // No event tells that a window was moved.
  setInterval(tellState, 1000);

  addEventListener('load', () => tell('~loaded'));

  /** It outlives the page for a moment: it posts what a page had to say last, and hears clicks on notices. */
  async function startWorker(): Promise<ServiceWorkerRegistration> {
    if (document.readyState !== 'complete') {
      await new Promise((resolve) => addEventListener('load', resolve, { once: true }));
    }
    worker = await navigator.serviceWorker.register('/~shell/worker.js', { scope: '/~shell/' });
    const starting = worker.installing ?? worker.waiting;
    while (!worker.active) {
      await new Promise((resolve) => starting?.addEventListener('statechange', resolve, { once: true }));
    }
    return worker;
  }
  readyWorker.catch(() => {}); // short requests still get through without it

  let title = connection.title;
  function keepTitle(wanted = title): void {
    title = wanted;
    if (title !== undefined && document.title !== title) document.title = title;
  }
  addEventListener('DOMContentLoaded', () => {
    keepTitle();
    const everything = { childList: true, subtree: true, characterData: true };
    new MutationObserver(() => keepTitle()).observe(document.head, everything);
  });

  let plainIcon: string | undefined;
  async function drawBadge(picture: Uint8Array<ArrayBuffer> | undefined): Promise<void> {
    let link = document.querySelector<HTMLLinkElement>('link[rel~="icon"]');
    if (!link) {
      link = document.createElement('link');
      link.rel = 'icon';
      link.href = '/favicon.ico';
      document.head.append(link);
    }
    plainIcon ??= link.href;
    if (!picture) {
      link.href = plainIcon;
      return;
    }
    const size = 64;
    const canvas = document.createElement('canvas');
    canvas.width = canvas.height = size;
    const context = canvas.getContext('2d')!;
    const icon = new Image();
    icon.src = plainIcon;
    await icon.decode().then(
      () => context.drawImage(icon, 0, 0, size, size),
      () => {},
    );
    const badge = await createImageBitmap(new Blob([picture]));
    context.drawImage(badge, size / 2, 0, size / 2, size / 2);
    link.href = canvas.toDataURL();
  }

  // ---------------------------------------------------------------- links

  const samePage = (address: URL) =>
    address.origin === location.origin && address.pathname === location.pathname;

  window.open = (address) => {
    if (address) tell('~openOutside', new URL(address, location.href).href);
    return null;
  };

  const followLink = (event: MouseEvent) => {
    const link = event.composedPath().find((node) => node instanceof HTMLAnchorElement);
    if (event.defaultPrevented || event.button === 2 || !link?.href || link.hasAttribute('download')) return;
    const address = new URL(link.href);
    const inPlace = !link.target && event.button === 0 && !event.ctrlKey && !event.metaKey && !event.shiftKey;
    if (samePage(address) && inPlace) return;
    event.preventDefault();
    if (!samePage(address)) tell('~openOutside', address.href);
  };
  addEventListener('click', followLink);
  addEventListener('auxclick', followLink);

  // ---------------------------------------------------------------- what only a browser would do

  // Its menu offers to save and print the page. Texts need what it has for them: copying, pasting, spelling.
  addEventListener('contextmenu', (event) => {
    const target = event.composedPath()[0] as HTMLElement;
    const isField = target.isContentEditable || target.matches?.('input, textarea');
    if (!isField && getSelection()?.isCollapsed !== false) event.preventDefault();
  });
  // Bookmark, open, print, save and view the page's source; on a Mac also open windows, tabs and the browser's settings.
  const isMac = connection.platform === 'darwin';
  const browserKeys = isMac ? 'dopsunt,' : 'dopsu';
  addEventListener('keydown', (event) => {
    const isCommand = isMac ? event.metaKey : event.ctrlKey;
    if (isCommand && !event.altKey && browserKeys.includes(event.key.toLowerCase())) event.preventDefault();
  });

  // Outside of texts undo and redo would change what was typed last anywhere on the page. First of all listeners, since
  // one of the page may keep the key to itself. Fields of these kinds hold no text.
  const textless = ['button', 'checkbox', 'color', 'file', 'radio', 'range', 'reset', 'submit'];
  addEventListener(
    'keydown',
    (event) => {
      const isCommand = isMac ? event.metaKey : event.ctrlKey;
      if (!isCommand || event.altKey || !'zy'.includes(event.key.toLowerCase())) return;
      const target = event.composedPath()[0] as HTMLElement;
      const isText =
        target.isContentEditable ||
        target instanceof HTMLTextAreaElement ||
        (target instanceof HTMLInputElement && !textless.includes(target.type));
      if (!isText) event.preventDefault();
    },
    { capture: true },
  );

  // ---------------------------------------------------------------- files

  const paths = new WeakMap<File, string>();
  const shown = new Map<number, File[]>();
  let lastBatch = 0;
  Object.defineProperty(window, connection.filesKey, { value: (batch: number) => shown.get(batch) });

  async function learnPaths(files: File[]): Promise<void> {
    const batch = ++lastBatch;
    shown.set(batch, files);
    const found = (await ask('~paths', batch).catch(() => [])) as string[];
    shown.delete(batch);
    files.forEach((file, i) => {
      paths.set(file, found[i] ?? '');
    });
  }

  /** Holds an event back until the paths of its files are known, since the page asks for them at once. */
  function holdBack(event: Event, files: File[], again: () => Event): void {
    if (files.every((file) => paths.has(file))) return;
    const target = event.composedPath()[0]!;
    event.stopImmediatePropagation();
    void learnPaths(files).then(() => target.dispatchEvent(again()));
  }

  for (const type of ['input', 'change']) {
    addEventListener(
      type,
      (event) => {
        const input = event.composedPath()[0];
        if (!(input instanceof HTMLInputElement) || input.type !== 'file') return;
        holdBack(event, [...(input.files ?? [])], () => new Event(type, { bubbles: true, composed: true }));
      },
      { capture: true },
    );
  }

  addEventListener(
    'drop',
    (event) => {
      const given = event.dataTransfer;
      const files = [...(given?.files ?? [])];
      if (!given || files.length === 0 || files.every((file) => paths.has(file))) return;
      event.preventDefault();
      // The event's own transfer is emptied when this listener returns.
      const transfer = new DataTransfer();
      for (const file of files) transfer.items.add(file);
      for (const type of given.types) if (type !== 'Files') transfer.setData(type, given.getData(type));
      const { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey } = event;
      const place = { clientX, clientY, screenX, screenY, ctrlKey, shiftKey, altKey, metaKey };
      const same = { bubbles: true, cancelable: true, composed: true, dataTransfer: transfer, ...place };
      holdBack(event, files, () => new DragEvent('drop', same));
    },
    { capture: true },
  );
  // A file dropped beside every drop zone would take the place of the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
      event.preventDefault();
      event.dataTransfer.dropEffect = 'none';
    });
  }

  connect();
  return {
    platform: connection.platform,
    request: ask,
    on(channel, listener) {
      const audience = listeners.get(channel) ?? new Set();
      listeners.set(channel, audience.add(listener));
      for (const payload of earlyEvents.get(channel) ?? []) queueMicrotask(() => hear(listener, payload));
      earlyEvents.delete(channel);
      return () => {
        audience.delete(listener);
      };
    },
    getPathForFile: (file) => paths.get(file) ?? '',
  };
}
