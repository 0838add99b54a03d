import { createHash } from 'node:crypto';

interface ServerTool {
  serverName: string;
  name: string;
}

/**
 * The ids under which agents know the tools of servers, in the same order. Of "a" with "b_c" and "a_b" with "c" both get
 * a mark, so that neither ever has the id of the other.
 */
export function agentToolIds(tools: readonly ServerTool[]): string[] {
  const ids = tools.map(({ serverName, name }) => `mcp_${serverName}_${name}`);
  const counts = new Map<string, number>();
  for (const id of ids) counts.set(id, (counts.get(id) ?? 0) + 1);
  return ids.map((id, at) => (counts.get(id) === 1 ? id : `${id}_${markOf(tools[at]!)}`));
}

function markOf({ serverName, name }: ServerTool): string {
  return createHash('sha256')
    .update(JSON.stringify([serverName, name]))
    .digest('hex')
    .slice(0, 6);
}
