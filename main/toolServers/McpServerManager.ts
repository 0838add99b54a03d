import { existsSync } from 'node:fs';
import { dirname, isAbsolute, join, resolve } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { messageOf } from '../../common/errors';
import { isSame } from '../../common/json';
import { BROWSER_CONTROL_SERVER_NAME, type McpServerConfig } from '../../common/settings';
import { McpClient, type McpServerDefinition, type McpTool } from '../../platform/agents';
import { LONGEST_PUBLISHING_MS } from '../../platform/browser-control/protocol';
import { makeFolder } from '../../platform/files';
import { hideSecrets } from '../../platform/secrets';
import { getAppDir } from '../folders';
import { parseMcpArgs, withServerKeys } from '../settings';

export type McpServerStatus = 'connecting' | 'connected' | 'error';

export interface McpToolInfo extends Pick<McpTool, 'inputSchema' | 'isDestructive'> {
  name: string;
  description: string;
}

export interface McpAvailableTool extends McpToolInfo {
  serverName: string;
}

export interface McpServerSnapshot {
  config: McpServerConfig;
  status: McpServerStatus;
  tools: McpToolInfo[];
  /** With the status "error": what the server said last, or why it could not be asked. */
  error?: string;
  /** The tools that agents were not offered, since services take only so many. */
  leftOut: string[];
}

interface Connection {
  config: McpServerConfig;
  client: McpClient;
  status: McpServerStatus;
  tools: McpToolInfo[];
  log: string[];
  /** Why the last attempt failed, or what ended the connection. */
  fault?: string;
  /** It ended by itself, or could not be reached: the next who needs it connects it anew. */
  isAway?: boolean;
  /** The connection is being made. */
  attempt?: Attempt;
  /** The tools are being read anew, since the server has said that they are others. */
  reading?: Promise<void>;
  /** One more reading will begin. It sees all that is announced until then. */
  isReadingDue?: boolean;
  /** In a row, those that found the tools of before. */
  vainReadings: number;
}

/** For all who need the server meanwhile. */
interface Attempt {
  ended: Promise<void>;
  /** As long as a run that begins waits for it. */
  patience: Promise<unknown>;
}

interface TimeLimit {
  /** A minute by default: some tools work for many. */
  timeoutMs?: number;
}

const MCP_TOOL_CALL_TIMEOUT_MS = 60_000;

/** The server was asked to do something, and nobody knows whether it has. */
export class ToolUnanswered extends Error {}

const MCP_SERVER_LOG_LIMIT = 200;
const LONGEST_FOLDER_NAME = 60;
const LAST_WORDS_LINES = 20;
/** Begins the lines of the log that a server's program wrote to its terminal. */
const SAID = '[stderr] ';
/** Some servers announce their tools whenever they are asked for them: asked at once, they would never stop. */
const MOST_VAIN_READINGS = 3;
const LONGEST_PAUSE_MS = 60_000;
/** A run does not wait longer for servers that are on their way. */
const LONGEST_PATIENCE_MS = 5000;

/** The connections to tool servers: the user's, the browser's, the editing program's. */
export class McpServerManager {
  private readonly connections = new Map<string, Connection>();
  private readonly listeners = new Set<() => void>();
  /** The names of servers in the order of the settings, whoever answers first; those that came later, at the end. */
  private places: string[] = [];
  /** By agent, as its newest step had it. */
  private readonly leftOut = new Map<string, readonly McpAvailableTool[]>();

  /** Called after every change; who listens reads anew. Answers the way to stop. */
  onChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => void this.listeners.delete(listener);
  }

  /** Gives each server its place, also those that are switched off as yet. */
  arrange(names: readonly string[]): void {
    this.places = [...new Set([...names, ...this.places])];
  }

  /** Does nothing for a server that is connected. A failed connection stays listed, with its log. */
  async connectServer(config: McpServerConfig, limit: TimeLimit = {}): Promise<void> {
    if (!this.places.includes(config.name)) this.places.push(config.name);
    const before = this.connections.get(config.name);
    if (before?.status === 'connected') return;
    const log: string[] = [];
    const definition = await defineServer(config, (line) => note(log, line));
    // Another call may have begun to connect it meanwhile: its process must not go on unseen.
    while (this.connections.has(config.name)) await this.disconnectServer(config.name);
    const client = new McpClient(config.name, definition);
    const connection: Connection = { config, client, status: 'connecting', tools: [], log, vainReadings: 0 };
    this.connections.set(config.name, connection);
    client.onEnded((reason) => {
      note(log, `[error] ${reason}`);
      connection.fault = reason;
      connection.isAway = true;
      this.changed(connection, 'error');
    });
    client.onToolsChanged(() => this.readToolsAnew(connection));
    await this.open(connection, () => client.connect(limit), limit).ended;
  }

  async disconnectServer(name: string): Promise<void> {
    const connection = this.connections.get(name);
    if (!connection) return;
    this.connections.delete(name);
    this.leftOut.clear();
    await connection.client.disconnect().catch(() => undefined);
    this.announce();
  }

  /** Closes and opens a connection that is held. */
  async forceReconnectServer(name: string, limit: TimeLimit = {}): Promise<void> {
    const connection = this.connections.get(name);
    if (connection) await this.reopen(connection, limit).ended;
  }

  async disconnectAll(): Promise<void> {
    await Promise.all([...this.connections.keys()].map((name) => this.disconnectServer(name)));
  }

  getServerStatus(name: string): McpServerStatus | 'disconnected' {
    return this.connections.get(name)?.status ?? 'disconnected';
  }

  /** All that are held, connected or not. */
  getAllServers(): McpServerSnapshot[] {
    return [...this.connections.values()].map((connection) => {
      const { config, status, tools } = connection;
      const leftOut = [...this.leftOut.values()]
        .flat()
        .filter(({ serverName }) => serverName === config.name);
      return {
        config,
        status,
        tools,
        leftOut: [...new Set(leftOut.map((tool) => tool.name))],
        ...(status === 'error' && { error: lastWordsOf(connection) }),
      };
    });
  }

  /** The tools of the connected servers. */
  getAvailableTools(): McpAvailableTool[] {
    return this.getKnownTools().filter(({ serverName }) => this.getServerStatus(serverName) === 'connected');
  }

  /** With those of servers that are away, as they were last. In the order of the settings. */
  getKnownTools(): McpAvailableTool[] {
    return this.places.flatMap((serverName) =>
      (this.connections.get(serverName)?.tools ?? []).map((tool) => ({ ...tool, serverName })),
    );
  }

  /** Tools that a server has announced are there with the next step of a run. */
  async waitForChangedTools(): Promise<void> {
    await Promise.all([...this.connections.values()].map(({ reading }) => reading && withPatience(reading)));
  }

  /** For the list of servers: what an agent was not offered in its present step. */
  noteLeftOut(agentId: string, tools: readonly McpAvailableTool[]): void {
    const namesOf = (all: readonly McpAvailableTool[] = []) =>
      JSON.stringify(all.map((tool) => [tool.serverName, tool.name]));
    if (namesOf(this.leftOut.get(agentId)) === namesOf(tools)) return;
    this.leftOut.set(agentId, tools);
    this.announce();
  }

  getServerLogs(name: string): string[] {
    return [...(this.connections.get(name)?.log ?? [])];
  }

  async callTool(
    serverName: string,
    toolName: string,
    args: object,
    { timeoutMs = longestCallOf(serverName, toolName), signal }: TimeLimit & { signal?: AbortSignal } = {},
  ): Promise<unknown> {
    const connection = this.connections.get(serverName);
    if (!connection) throw new Error(`MCP server "${serverName}" is not connected`);
    if (connection.isAway) await (connection.attempt ?? this.reopen(connection, { timeoutMs })).ended;
    if (connection.status !== 'connected') {
      throw new Error(`MCP server "${serverName}" is not connected (status: ${connection.status})`);
    }
    // The server's tools of this moment, not those of the list.
    const tools = await connection.client.tools({ timeoutMs });
    const tool = Object.hasOwn(tools, toolName) ? tools[toolName] : undefined;
    if (!tool) {
      const names = Object.keys(tools).join(', ');
      throw new Error(`Tool "${toolName}" not found on server "${serverName}". Available: ${names}`);
    }
    if (!tool.execute) throw new Error(`Tool "${toolName}" on server "${serverName}" has no execute handler`);
    const late = new AbortController();
    const lateText = `MCP tool "${toolName}" on server "${serverName}" timed out after ${timeoutMs}ms`;
    const timer = setTimeout(() => late.abort(new ToolUnanswered(lateText)), timeoutMs);
    try {
      const abortSignal = signal ? AbortSignal.any([signal, late.signal]) : late.signal;
      return await tool.execute(args, { abortSignal, timeoutMs: timeoutMs + 1000 });
    } catch (error) {
      if (late.signal.aborted) throw late.signal.reason;
      // Also when somebody has closed or renewed the connection meanwhile.
      const isGone = connection.isAway || !connection.client.connected;
      throw isGone ? new ToolUnanswered(messageOf(error), { cause: error }) : error;
    } finally {
      clearTimeout(timer);
    }
  }

  /** For a run that wants the servers' tools: connects those anew that are away, and waits a moment for all. */
  async waitForServers(): Promise<void> {
    await Promise.all([...this.connections.keys()].map((name) => this.waitForServer(name)));
  }

  /** The same for one server. Answers how it stands then: for who would else tell the user that it is away. */
  async waitForServer(name: string): Promise<McpServerStatus | 'disconnected'> {
    const connection = this.connections.get(name);
    const attempt = connection?.attempt ?? (connection?.isAway ? this.reopen(connection) : undefined);
    await attempt?.patience;
    return this.getServerStatus(name);
  }

  private reopen(connection: Connection, limit: TimeLimit = {}): Attempt {
    this.changed(connection, 'connecting');
    return this.open(connection, () => connection.client.forceReconnect(limit), limit);
  }

  /** A later attempt takes the place of this one. A server that is away stays so until one succeeds. */
  private open(connection: Connection, connect: () => Promise<void>, limit: TimeLimit): Attempt {
    const isCurrent = () => connection.attempt === attempt;
    const work = async () => {
      try {
        await connect();
        const tools = await connection.client.tools(limit);
        if (!isCurrent()) return;
        connection.tools = toToolInfos(tools);
        connection.isAway = false;
        connection.attempt = undefined;
        this.changed(connection, 'connected');
      } catch (error) {
        if (isCurrent()) {
          connection.attempt = undefined;
          connection.isAway = true;
          connection.fault = messageOf(error);
          note(connection.log, `[error] ${connection.fault}`);
          this.changed(connection, 'error');
          connection.client.disconnect().catch(() => undefined);
        }
        throw error;
      }
    };
    const ended = work();
    const attempt: Attempt = { ended, patience: withPatience(ended) };
    connection.attempt = attempt;
    return attempt;
  }

  /** A server may announce one tool after the other. */
  private readToolsAnew(connection: Connection): void {
    if (connection.isReadingDue) return;
    connection.isReadingDue = true;
    const begin = () => {
      const reading: Promise<void> = Promise.resolve(connection.reading)
        .then(() => this.readTools(connection))
        .catch((error) => note(connection.log, `[error] ${messageOf(error)}`))
        .finally(() => {
          if (connection.reading === reading) connection.reading = undefined;
        });
      connection.reading = reading;
    };
    const { vainReadings } = connection;
    if (vainReadings < MOST_VAIN_READINGS) begin();
    else setTimeout(begin, Math.min(100 * 2 ** vainReadings, LONGEST_PAUSE_MS)).unref();
  }

  private async readTools(connection: Connection): Promise<void> {
    connection.isReadingDue = false;
    if (connection.status !== 'connected') return;
    const tools = toToolInfos(await connection.client.tools());
    if (connection.status !== 'connected') return;
    connection.vainReadings = isSame(tools, connection.tools) ? connection.vainReadings + 1 : 0;
    if (connection.vainReadings > 0) return;
    connection.tools = tools;
    this.changed(connection, 'connected');
  }

  private changed(connection: Connection, status: McpServerStatus): void {
    connection.status = status;
    // The next step of each agent tells anew.
    this.leftOut.clear();
    // One that was replaced meanwhile has nothing more to say.
    if (this.connections.get(connection.config.name) === connection) this.announce();
  }

  private announce(): void {
    for (const listener of [...this.listeners]) listener();
  }
}

function withPatience(work: Promise<unknown>): Promise<unknown> {
  return Promise.race([work.catch(() => undefined), sleep(LONGEST_PATIENCE_MS, undefined, { ref: false })]);
}

function toToolInfos(tools: Record<string, McpTool>): McpToolInfo[] {
  return Object.entries(tools).map(([name, { description = '', inputSchema, isDestructive }]) => ({
    name,
    description,
    inputSchema,
    isDestructive,
  }));
}

function longestCallOf(serverName: string, toolName: string): number {
  const isPublishing = serverName === BROWSER_CONTROL_SERVER_NAME && toolName === 'publish_article';
  return isPublishing ? LONGEST_PUBLISHING_MS : MCP_TOOL_CALL_TIMEOUT_MS;
}

function note(log: string[], line: string): void {
  log.push(hideSecrets(line));
  if (log.length > MCP_SERVER_LOG_LIMIT) log.shift();
}

/**
 * A program that ends gives its reason in its own last lines; that its connection was closed adds nothing. Of one that
 * goes on, or is far away, only the fault is known.
 */
function lastWordsOf({ log, fault = '' }: Connection): string {
  const isClosed = /connection (was )?closed|closed the connection/i.test(fault);
  const said = isClosed ? log.filter((line) => line.startsWith(SAID)).slice(-LAST_WORDS_LINES) : [];
  return said.map((line) => line.slice(SAID.length)).join('\n') || hideSecrets(fault);
}

async function defineServer(
  config: McpServerConfig,
  write: (line: string) => void,
): Promise<McpServerDefinition> {
  // The keys go into the connection alone: everybody who lists the servers sees their placeholders.
  const { transport, command, args, env, headers } = await withServerKeys(config);
  const log = ({ level, message }: { level: string; message: string }) => write(`[${level}] ${message}`);
  if (transport === 'sse') {
    return { url: new URL(command), ...(headers && Object.keys(headers).length > 0 && { headers }), log };
  }
  const folder = folderOf(config.name);
  await makeFolder(folder);
  const given = parseMcpArgs(args).map(findFromStart);
  return { command: findProgram(command), args: given, ...(env && { env }), folder, log };
}

/**
 * The path of a program or file may be given from where the studio was started, as in "tools/server.py" or
 * "--db=notes.db": the server itself starts elsewhere.
 */
function findFromStart(text: string): string {
  const [, option = '', path = ''] = /^(-[^=]*=)?(.*)$/s.exec(text) ?? [];
  const namesFile = /[^./\\]/.test(path) && /[./\\]/.test(path) && !isAbsolute(path);
  return namesFile && existsSync(path) ? option + resolve(path) : text;
}

/** Windows finds "tools\server.exe" by "tools\server", too: here it is the folder that must be there. */
function findProgram(command: string): string {
  const hasFolder = /[/\\]/.test(command) && existsSync(dirname(command));
  return hasFolder ? resolve(command) : findFromStart(command);
}

/** What a server writes without a place stays here, and apart from that of others. */
function folderOf(serverName: string): string {
  const name = serverName.replace(/[^\p{L}\p{N}]+/gu, '-').slice(0, LONGEST_FOLDER_NAME);
  return join(getAppDir(), 'tool-servers', `server-${name}`);
}

export const mcpServerManager = new McpServerManager();
