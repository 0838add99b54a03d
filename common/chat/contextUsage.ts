/** The model's window, by what fills it. */
export const CONTEXT_CATEGORIES = [
  'systemPrompt',
  'toolDefinitions',
  'rules',
  'skills',
  'mcpTools',
  'subagentDefinitions',
  'conversation',
] as const;
export type ContextCategory = (typeof CONTEXT_CATEGORIES)[number];

/** What the composer holds: how full would the window be if it were sent now? */
export interface ContextUsageRequest {
  projectId: string;
  stageId: string;
  draft?: string;
  activeSkillIds?: string[];
  attachmentSummaries?: { id: string; name: string; byteSize: number }[];
  mentionedAgentIds?: string[];
}

export interface ContextUsageEstimate {
  limitTokens: number;
  /** May exceed the limit; `percentFull` stops at 100. */
  totalTokens: number;
  percentFull: number;
  /** Every category, in their order. */
  breakdown: { category: ContextCategory; tokens: number }[];
  /** ISO time. Equal requests within half a minute share one estimate. */
  estimatedAt: string;
  /** Whether the agents' memory counted, which is exact, and not the rule of thumb. */
  omApiAvailable: boolean;
}
