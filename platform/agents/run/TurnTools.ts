import { toWireName, toWireTool, type WireTool } from '../model/wire';
import type { AgentTool, ServerTools } from '../types/tools';
import { nearestName } from './nearestName';

/** Services refuse a request that offers more. */
const MOST_TOOLS = 128;

interface Offered {
  byId: ReadonlyMap<string, AgentTool>;
  wire: WireTool[];
  /** From the name that the model uses to the tool's id. */
  ids: ReadonlyMap<string, string>;
}

/** What an agent can call in its present step: its own tools, and those that outside servers have now. */
export class TurnTools {
  readonly #own: readonly AgentTool[];
  readonly #delegations: readonly AgentTool[];
  readonly #servers: ServerTools | undefined;
  #offered: Offered = { byId: new Map(), wire: [], ids: new Map() };

  /** Where `servers` are given, they alone say which of their tools there are. */
  constructor(c: {
    tools: readonly AgentTool[];
    delegations: readonly AgentTool[];
    servers?: ServerTools;
  }) {
    this.#own = c.servers ? c.tools.filter((tool) => tool.server === undefined) : c.tools;
    this.#delegations = c.delegations;
    this.#servers = c.servers;
  }

  get wire(): WireTool[] {
    return this.#offered.wire;
  }

  get(id: string): AgentTool | undefined {
    return this.#offered.byId.get(id);
  }

  idOf(wireName: string): string | undefined {
    return this.#offered.ids.get(wireName);
  }

  /** The name of the tool that a model has most likely meant by one that there isn't. */
  nearest(wireName: string): string | undefined {
    return nearestName(wireName, this.#offered.ids.keys());
  }

  /**
   * For the next step. While no server changes its tools, all stays as it is, down to the order. `readInstructions` is
   * asked when there are too many.
   */
  async renew(readInstructions: () => string): Promise<void> {
    const tools = [...this.#own, ...Object.values((await this.#servers?.list()) ?? {})];
    const all = this.#fit([...tools, ...this.#delegations], readInstructions);
    this.#offered = {
      byId: new Map(all.map((tool) => [tool.id, tool])),
      wire: all.map(toWireTool),
      ids: new Map(all.map(({ id }) => [toWireName(id), id])),
    };
  }

  #fit(all: AgentTool[], readInstructions: () => string): AgentTool[] {
    const leftOut = new Set(all.length > MOST_TOOLS ? byWant(all, readInstructions()).slice(MOST_TOOLS) : []);
    this.#servers?.leftOut([...leftOut]);
    return all.filter((tool) => !leftOut.has(tool));
  }
}

/** The agent's own tools, then those of the servers that its instructions name, then the others. */
function byWant(tools: readonly AgentTool[], instructions: string): AgentTool[] {
  const own = tools.filter(({ server }) => server === undefined);
  const servers = [...new Set(tools.flatMap(({ server }) => server ?? []))];
  const isNamed = (name: string) =>
    hasWord(instructions, name) ||
    tools.some(({ id, server }) => server === name && hasWord(instructions, id));
  const toolsOf = (name: string) => tools.filter(({ server }) => server === name);
  const named = servers.filter(isNamed);
  return [...own, ...[...named, ...servers.filter((name) => !named.includes(name))].flatMap(toolsOf)];
}

/** Chinese needs no space beside a name. */
function hasWord(text: string, word: string): boolean {
  const exact = word.replace(/[$()*+.?[\\\]^{|}]/g, '\\$&');
  return new RegExp(`(?<![\\w-])${exact}(?![\\w-])`, 'i').test(text);
}
