import type { Requester } from './Ipc';

export interface Bounds {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowOptions {
  width: number;
  height: number;
  /** Without x and y the system places the window. */
  x?: number;
  y?: number;
  minWidth?: number;
  minHeight?: number;
  /** Stays whatever the page calls itself; without it the window has the page's title. */
  title?: string;
  backgroundColor?: string;
}

export interface CloseEvent {
  /** Keeps the window: it comes back at the same route, unless the listener hides it. */
  cancel(): void;
}

export interface WindowEvents {
  close: CloseEvent;
  closed: undefined;
  show: undefined;
  hide: undefined;
  focus: undefined;
}

/** No script of the server's page can read it. */
export interface ServerCookie {
  name: string;
  value: string;
}

/** Made with `createWindow`; appears with the first `loadRoute` or `loadAddress`. */
export interface Window {
  /** What requests of this window carry as their sender. Stays the same while it is hidden and shown. */
  readonly contents: Requester;
  /** Shows the program's page at a route ("/image-splitter"; '' is the start) and waits until it has loaded. */
  loadRoute(route?: string): Promise<void>;
  /** Shows a page of another local server, which gets no bridge. The server knows the window by its cookie. */
  loadAddress(address: string, cookie?: ServerCookie): Promise<void>;
  reload(): Promise<void>;
  show(): Promise<void>;
  hide(): Promise<void>;
  /** Shows the window when it is hidden, restores it when it is minimised, and brings it to the front. */
  focus(): Promise<void>;
  restore(): Promise<void>;
  /** Asks the listeners of `close` first. */
  close(): Promise<void>;
  /** Closes without asking anyone. */
  destroy(): Promise<void>;
  isDestroyed(): boolean;
  isVisible(): boolean;
  /** The last known bounds, also of a hidden window. */
  getBounds(): Bounds;
  setBounds(bounds: Partial<Bounds>): Promise<void>;
  setTitle(title: string): void;
  /** A small picture over the window's icon, for counts and dots; none takes it away. */
  setBadge(png: Uint8Array | undefined): void;
  /** Sends an event. Does nothing while the window is hidden or gone. */
  send(channel: string, payload?: unknown): void;
  on<E extends keyof WindowEvents>(event: E, listener: (event: WindowEvents[E]) => void): () => void;
}
