/** What the server and the extension in the user's browser tell each other, over one WebSocket. */

/** By this name the studio knows its own server, should one of an earlier run still hold the port. */
export const SERVER_NAME = 'tessaloom-browser-control';
export const DEFAULT_PORT = 12307;
/** An article with many pictures takes minutes. Whoever gave up earlier would not know which platforms have it. */
export const LONGEST_PUBLISHING_MS = 10 * 60_000;
export const EXTENSION_PATH = '/extension';
/** Tells the studio whether a browser is linked. */
export const BROWSER_PATH = '/browser';
/** It follows from the key in the extension's manifest, wherever the user has unpacked it. */
export const EXTENSION_ID = 'kbelapknfcgjlggjolgejbcihnjlabgo';
/** The server closes the connection so when the extension does not know its token. */
export const WRONG_TOKEN = 4401;
/**
 * The user installs the extension by hand, and it may be older than the server: so it does little, and what is to
 * happen in a page comes from the server.
 */
export interface Commands {
  listTabs: { ask: undefined; answer: BrowserTab[] };
  /** Lets one of the studio's tabs be, so that the next command opens another in its place. */
  leaveTab: { ask: { tab: string }; answer: undefined };
  /**
   * A command of the browser's debugging protocol for one of the studio's tabs, which is opened when it is not
   * there. With `followsPopups` a tab that the page opens meanwhile takes its place, behind the user's own.
   */
  debug: { ask: DebugCommand; answer: unknown };
  hasCookie: { ask: { url: string; name: string }; answer: boolean };
}

export interface DebugCommand {
  tab: string;
  method: string;
  params?: object;
  followsPopups?: boolean;
}

export interface BrowserTab {
  id: number;
  title: string;
  url: string;
  /** In front of its window. */
  isActive: boolean;
  /** Which of the studio's own tabs it is; absent for the user's. */
  studioTab?: string;
}

export type CommandName = keyof Commands;

export type ToExtension =
  | { challenge: string }
  /** The server knows the token too: the link stands. */
  | { proof: string }
  | { id: number; command: CommandName; ask: unknown }
  /** Without a word every half minute the browser ends the extension's worker. */
  | { alive: true };

export type FromExtension =
  { proof: string; challenge: string } | { id: number; answer: unknown } | { id: number; error: string };

/**
 * Shows that one knows the token without telling it. Another program may have taken the port: it learns nothing, and
 * gets no hold of the browser.
 */
export async function prove(
  token: string,
  who: 'server' | 'extension',
  challenges: { server: string; extension: string },
): Promise<string> {
  const bytes = (text: string) => new TextEncoder().encode(text);
  const algorithm = { name: 'HMAC', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey('raw', bytes(token), algorithm, false, ['sign']);
  const text = JSON.stringify([who, challenges.server, challenges.extension]);
  const proof = new Uint8Array(await crypto.subtle.sign('HMAC', key, bytes(text)));
  return Array.from(proof, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
