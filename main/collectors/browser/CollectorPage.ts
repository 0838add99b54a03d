import { BROWSER_CONTROL_SERVER_NAME } from '../../../common/settings';
import { unlessAborted } from '../../../platform/agents';
import { mcpServerManager } from '../../toolServers';
import { assertNotCancelled, pause } from '../pause';
import { readPageScript, resolveBrowserControlScriptDir } from './pageScripts';
import { type PageScriptResult, parseMcpToolResponse } from './parseMcpToolResponse';

/** Agents have another one. */
const TAB = 'collectors';
const SETTLE_MS = 1500;
const ATTEMPTS = 3;
const NAVIGATING_MS = 2000;

let lastTurn: Promise<unknown> = Promise.resolve();

/**
 * Lends the collectors' tab of the user's browser. There is one for all: whoever opens a page keeps it until his last
 * script has read it, else figures and files of one post would land under the name of another.
 */
export async function withPage<T>(
  scriptFolder: string,
  signal: AbortSignal | undefined,
  work: (page: CollectorPage) => Promise<T>,
): Promise<T> {
  const before = lastTurn;
  let leave: () => void = () => undefined;
  const mine = new Promise<void>((resolve) => {
    leave = resolve;
  });
  lastTurn = before.then(() => mine);
  try {
    await (signal ? unlessAborted(signal, before).catch(() => undefined) : before);
    assertNotCancelled(signal);
    return await work(new CollectorPage(scriptFolder, signal));
  } finally {
    leave();
  }
}

/** A tool of the browser's server, whose refusals come as results. */
export async function callBrowserTool(
  name: string,
  args: object,
  limits: { signal?: AbortSignal; timeoutMs?: number } = {},
): Promise<unknown> {
  try {
    return await mcpServerManager.callTool(BROWSER_CONTROL_SERVER_NAME, name, { ...args, tab: TAB }, limits);
  } catch (error) {
    assertNotCancelled(limits.signal);
    throw error;
  }
}

/** The page that is open in the collectors' tab. */
export class CollectorPage {
  constructor(
    private readonly scriptFolder: string,
    private readonly signal?: AbortSignal,
  ) {}

  async callMcpNavigate(url: string): Promise<void> {
    assertNotCancelled(this.signal);
    const answer = await callBrowserTool('navigate', { url, newTab: false }, { signal: this.signal });
    // A refusal says why; what a good answer says is of no interest.
    if ((answer as { isError?: boolean } | undefined)?.isError) parseMcpToolResponse(answer);
    await pause(SETTLE_MS, this.signal);
  }

  /** Runs a script of the platform; it may ask for another page first. */
  async injectScriptFile(name: string, params: object, timeoutMs?: number): Promise<PageScriptResult> {
    const folder = resolveBrowserControlScriptDir(this.scriptFolder);
    const code = await readPageScript(folder, name, params);
    for (let attempt = 1; ; attempt++) {
      assertNotCancelled(this.signal);
      const limits = { signal: this.signal, timeoutMs };
      const result = parseMcpToolResponse(await callBrowserTool('inject_script', { code }, limits));
      if (result.status !== 'navigating') return result;
      if (typeof result.target_url === 'string') await this.callMcpNavigate(result.target_url);
      else await pause(NAVIGATING_MS, this.signal);
      if (attempt === ATTEMPTS) return result;
    }
  }
}
