import {
  DELEGATION_TOOL_PREFIX,
  SUBAGENT_DELEGATION_INPUT_SCHEMA,
  type ToolMap,
  toolInputSchema,
} from '../../../platform/agents';

/** Roughly what the model is sent of its tools: a line each. */
export function describeTools(tools: ToolMap): string {
  return Object.entries(tools)
    .map(([key, tool]) =>
      JSON.stringify({
        id: tool.id || key,
        description: tool.description ?? '',
        inputSchema: toolInputSchema(tool),
      }),
    )
    .join('\n');
}

/** The same for the agents to whom work can be delegated, by their keys. */
export function describeDelegations(agentKeys: readonly string[]): string {
  return agentKeys
    .map((key) =>
      JSON.stringify({
        id: DELEGATION_TOOL_PREFIX + key,
        description: `Agent: ${key}`,
        inputSchema: SUBAGENT_DELEGATION_INPUT_SCHEMA,
      }),
    )
    .join('\n');
}
