/*
 * Keeps a tray icon whose tooltip and menu sum up the servers, the background jobs and the
 * connectors. A refresh asks the sources anew and sets the whole menu; it runs at construction,
 * when the tray calls onOpen, when the main window or the language changes, and when
 * refreshBackgroundCount finds another number. summarizeMcpStatus works apart from the class and
 * turns plain facts into the server summary that the menu shows. Once freeze or destroy has run,
 * no refresh draws again.
 */
import { BROWSER_CONTROL_SERVER_NAME, RESOLVE_MCP_SERVER_NAME } from '../../common/settings';
import { app, createTray, type MenuItem, type Tray } from '../../platform/desktop';
import { onMainLanguageChanged, translateMain } from '../requests';
import { getMainWindow, onMainWindowChanged, showMainWindow } from './mainWindow';

export interface McpStatusSummary {
  connected: number;
  total: number;
  servers: { name: string; status: McpServerStatus }[];
}

export type McpServerStatus = 'connected' | 'connecting' | 'disconnected' | 'error' | 'disabled';

/** What the tray tells about. A source that fails leaves its line at zero. */
interface TraySources {
  /**
   * May answer late, so refreshTrayMenu awaits it; the other two are read synchronously while the
   * menu is being built.
   */
  mcpStatus(): McpStatusSummary | Promise<McpStatusSummary>;
  /** Agent runs and media tasks under way. */
  backgroundCount(): number;
  connectorStatus(): { connected: number; total: number };
}

const NAMED_SERVERS: Record<string, string> = {
  [BROWSER_CONTROL_SERVER_NAME]: 'tray.mcpServer.browser',
  [RESOLVE_MCP_SERVER_NAME]: 'tray.mcpServer.resolve',
};

/** Counts the configured servers and the editing program's own one; a disabled server has a row but no vote. */
export function summarizeMcpStatus(facts: {
  genericServers: readonly { name: string; enabled?: boolean }[];
  resolveEnabled: boolean;
  runtimeServers: readonly { name: string; status: McpServerStatus }[];
}): McpStatusSummary {
  // The editing program's server is taken out here and added once below, so resolveEnabled alone
  // switches it, even if the configured list names it too.
  const configured = facts.genericServers.filter(({ name }) => name !== RESOLVE_MCP_SERVER_NAME);
  // Only an explicit false disables, and a server without a runtime entry counts as disconnected.
  // Two generic servers, one connected and one unknown at runtime, with resolveEnabled false give
  // connected 1, total 2 and three rows.
  const servers = [...configured, { name: RESOLVE_MCP_SERVER_NAME, enabled: facts.resolveEnabled }].map(
    ({ name, enabled }) => ({
      name,
      status:
        enabled === false
          ? ('disabled' as const)
          : (facts.runtimeServers.find((server) => server.name === name)?.status ??
            ('disconnected' as const)),
    }),
  );
  const active = servers.filter(({ status }) => status !== 'disabled');
  return {
    connected: active.filter(({ status }) => status === 'connected').length,
    total: active.length,
    servers,
  };
}

/** The user's handle on the running program while its window is hidden. */
export class TrayMenu {
  private readonly tray: Tray;
  private readonly unsubscribe: (() => void)[];
  /**
   * The count that the menu last showed; refreshBackgroundCount compares against it to spare
   * needless redraws.
   */
  private backgroundActivityCount = 0;
  private closed = false;

  constructor(
    icon: string,
    private readonly sources: TraySources,
  ) {
    const refresh = () => void this.refreshTrayMenu();
    this.tray = createTray({ icon, onOpen: refresh });
    this.unsubscribe = [onMainWindowChanged(refresh), onMainLanguageChanged(refresh)];
    refresh();
  }

  /** Draws the menu anew when the number of background jobs changed. */
  refreshBackgroundCount(): void {
    if (this.readCount() !== this.backgroundActivityCount) void this.refreshTrayMenu();
  }

  async refreshTrayMenu(): Promise<void> {
    if (this.closed) return;
    const mcp = await this.readMcpStatus();
    // Asked a second time because freeze or destroy may have run during the await; otherwise a
    // late answer would draw on a destroyed tray.
    if (this.closed) return;
    // Read after the await, so that the label tells the present count and not the one from before
    // the servers answered.
    this.backgroundActivityCount = this.readCount();
    const mcpLabel = translateMain('tray.mcpStatus', { connected: mcp.connected, total: mcp.total });
    const agentLabel =
      this.backgroundActivityCount === 0
        ? translateMain('tray.agentStatusIdle')
        : translateMain('tray.agentStatusRunning', { count: this.backgroundActivityCount });
    this.tray.setTooltip(translateMain('tray.tooltip', { mcpLabel, agentLabel }));

    // With no window, visible is false: the entry for showing stays enabled and makes a new one,
    // and the entry for hiding is disabled.
    const window = getMainWindow();
    const visible = window?.isVisible() ?? false;
    this.tray.setMenu([
      { label: 'Tessaloom', enabled: false },
      { label: mcpLabel, submenu: serverRows(mcp) },
      { label: agentLabel, enabled: false },
      { label: translateMain('tray.connectorStatus', this.readConnectorStatus()), enabled: false },
      { type: 'separator' },
      { label: translateMain('tray.showWindow'), enabled: !visible, onClick: () => void showMainWindow() },
      { label: translateMain('tray.hideWindow'), enabled: visible, onClick: () => void window?.hide() },
      { label: translateMain('tray.quit'), onClick: () => app.quit() },
    ]);
  }

  /** Keeps the last menu while the program quits. */
  freeze(): void {
    this.closed = true;
    for (const stop of this.unsubscribe) stop();
  }

  destroy(): void {
    this.freeze();
    this.tray.destroy();
  }

  private async readMcpStatus(): Promise<McpStatusSummary> {
    try {
      // The await has to stay inside the try, since a rejected promise returned as it is would get
      // past the catch.
      return await this.sources.mcpStatus();
    } catch {
      return { connected: 0, total: 0, servers: [] };
    }
  }

  private readCount(): number {
    try {
      return this.sources.backgroundCount();
    } catch {
      return 0;
    }
  }

  private readConnectorStatus(): { connected: number; total: number } {
    try {
      return this.sources.connectorStatus();
    } catch {
      return { connected: 0, total: 2 };
    }
  }
}

function serverRows({ servers }: McpStatusSummary): MenuItem[] {
  return servers.flatMap(({ name, status }) => {
    const nameKey = NAMED_SERVERS[name];
    // A server without a fixed label gets no row here, though it still counts in the totals of the
    // label above.
    if (!nameKey) return [];
    const row = { name: translateMain(nameKey), status: translateMain(`tray.mcpServerStatus.${status}`) };
    return [{ label: translateMain('tray.mcpServerRow', row), enabled: false }];
  });
}
