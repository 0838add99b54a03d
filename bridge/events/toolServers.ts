export interface ToolServerEvents {
  /** Some server has changed: "mcp:list" tells how they are. */
  'mcp:onStatusChange': Record<string, never>;
}
