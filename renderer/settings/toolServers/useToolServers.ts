import { useEffect, useRef, useState } from 'react';
import type { AnswerOf } from '../../../bridge';
import { messageOf } from '../../../common/errors';
import type { McpServerConfig } from '../../../common/settings';
import { dataOf, latestOnly, useSettingsStore } from '../../stores';
import type { ServerSign } from './ServerRow';

type Runtime = Extract<AnswerOf<'mcp:list'>, { success: true }>['data'][number];
type ListChange = (servers: McpServerConfig[]) => McpServerConfig[];

const NONE: McpServerConfig[] = [];

export interface ToolServer {
  config: McpServerConfig;
  sign: ServerSign;
  toolCount: number;
  /** The tools that agents were not offered, as too many. */
  leftOut?: string[];
  /** What a failed one said last. */
  error?: string;
}

/** The tool servers of the settings as they run now. Each change is stored at once, and nothing else with it. */
export function useToolServers() {
  const stored = useSettingsStore((state) => state.settings?.mcpServers ?? NONE);
  /** Shown before they are stored; one that cannot be stored vanishes, and the list is as it was. */
  const [changes, setChanges] = useState<ListChange[]>([]);
  const [saveError, setSaveError] = useState<string>();
  const [runtimes, setRuntimes] = useState<Runtime[]>([]);
  /** By name: the request to connect is under way, or why it failed. */
  const [attempts, setAttempts] = useState<Record<string, { error?: string }>>({});
  const saving = useRef(Promise.resolve());
  const beginReading = useRef(latestOnly());

  async function refresh() {
    const isLatest = beginReading.current();
    const answer = await appBridge.mcp.list().catch(() => undefined);
    if (answer?.success && isLatest()) setRuntimes(answer.data);
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: `refresh` reads only what stays
  useEffect(() => {
    void refresh();
    return appBridge.mcp.onStatusChange(refresh);
  }, []);

  useEffect(() => {
    // Whatever waits for its turn would never get it.
    const keepLast = () => {
      const { settings, saveSettings } = useSettingsStore.getState();
      if (!settings || changes.length === 0) return;
      const mcpServers = applyAll(changes, settings.mcpServers);
      saveSettings({ ...settings, mcpServers }, settings).catch(() => undefined);
    };
    addEventListener('pagehide', keepLast);
    return () => removeEventListener('pagehide', keepLast);
  }, [changes]);

  /** Answers whether the change is kept. */
  async function keep(change: ListChange): Promise<boolean> {
    setSaveError(undefined);
    setChanges((all) => [...all, change]);
    const kept = saving.current.then(async () => {
      // Made of the list that the change before has left.
      const { settings, saveSettings } = useSettingsStore.getState();
      if (settings) await saveSettings({ ...settings, mcpServers: change(settings.mcpServers) }, settings);
    });
    saving.current = kept.catch(() => undefined);
    try {
      await kept;
      return true;
    } catch (error) {
      setSaveError(messageOf(error));
      return false;
    } finally {
      setChanges((all) => all.filter((other) => other !== change));
    }
  }

  const attempted = (name: string, attempt?: { error?: string }) =>
    setAttempts(({ [name]: _, ...others }) => (attempt ? { ...others, [name]: attempt } : others));

  async function connect({ name, transport, command, args, env, headers }: McpServerConfig) {
    attempted(name, {});
    try {
      const config = { name, transport, command, args, ...(env && { env }), ...(headers && { headers }) };
      dataOf(await appBridge.mcp.connect({ config }), '');
      attempted(name);
    } catch (error) {
      attempted(name, { error: messageOf(error) });
    }
    await refresh();
  }

  async function disconnect(name: string) {
    attempted(name);
    await appBridge.mcp.disconnect({ name }).catch(() => undefined);
    await refresh();
  }

  return {
    servers: applyAll(changes, stored).map((config): ToolServer => {
      const runtime = runtimes.find((other) => other.config.name === config.name);
      return describe(config, runtime, attempts[config.name]);
    }),
    saveError,
    connect,
    /** Answers whether it is kept; whether it connects, its row tells. */
    async add(server: McpServerConfig): Promise<boolean> {
      const others = (list: McpServerConfig[]) => list.filter(({ name }) => name !== server.name);
      const isKept = await keep((list) => [...others(list), server]);
      if (isKept) void connect(server);
      return isKept;
    },
    async setEnabled(server: McpServerConfig, enabled: boolean) {
      const { name } = server;
      const isKept = await keep((list) =>
        list.map((other) => (other.name === name ? { ...other, enabled } : other)),
      );
      if (isKept) await (enabled ? connect(server) : disconnect(name));
    },
    async remove({ name }: McpServerConfig) {
      if (await keep((list) => list.filter((other) => other.name !== name))) await disconnect(name);
    },
  };
}

function applyAll(changes: ListChange[], servers: McpServerConfig[]): McpServerConfig[] {
  return changes.reduce((list, change) => change(list), servers);
}

function describe(
  config: McpServerConfig,
  runtime: Runtime | undefined,
  attempt: { error?: string } | undefined,
): ToolServer {
  if (config.enabled === false) return { config, sign: 'off', toolCount: 0 };
  const toolCount = runtime?.tools.length ?? 0;
  if (runtime?.status === 'connected') {
    return { config, sign: 'connected', toolCount, leftOut: runtime.leftOut };
  }
  if (runtime?.status === 'connecting' || (attempt && !attempt.error)) {
    return { config, sign: 'connecting', toolCount: 0 };
  }
  // Some attempts fail before there is anything to list.
  const error = runtime?.error || attempt?.error;
  return { config, sign: runtime || error ? 'failed' : 'off', toolCount: 0, ...(error && { error }) };
}
