/** Messages that ask for a whole film or article, and not for one agent's work. */
const WORKFLOW_INTENT_PATTERNS = [
  /制作.*视频/,
  /生成.*视频/,
  /创作.*视频/,
  /创建.*视频/,
  /做个.*视频/,
  /写.*文章/,
  /生成.*文章/,
  /创作.*文章/,
  /make\s+(a\s+)?video/,
  /create\s+(a\s+)?video/,
  /produce\s+(a\s+)?video/,
  /write\s+(an?\s+)?article/,
  /generate\s+(an?\s+)?article/,
  /自动制作/,
  /一键生成/,
  /全流程/,
];

/**
 * One match anywhere in the text is enough, so "please write an article" counts as much as "write
 * article". The patterns carry no g flag, so test() keeps no position between calls and the shared
 * list gives the same answer each time.
 */
export function detectWorkflowIntent(message: string): boolean {
  return WORKFLOW_INTENT_PATTERNS.some((pattern) => pattern.test(message));
}

/**
 * A given id wins without a look at the message; an empty one counts as not given. Without an id,
 * "hello" goes to viral-writer.
 */
export function resolveAgentId(agentId: string | undefined, message: string): string {
  return agentId || (detectWorkflowIntent(message) ? 'orchestrator' : 'viral-writer');
}

const OUTPUT_FORMAT_PROMPTS = new Map([
  ['markdown', 'Output in pure Markdown only.'],
  ['json', 'Output valid JSON in ```json block.'],
  ['script', 'Output script with ## Hook, ## Body, ## CTA.'],
  ['research-report', 'Output research report: Overview, Key Insights, etc.'],
  ['asset-list', 'Output asset list table: Scene | TTS | Image | Duration'],
]);

/** Nothing for a format that is not known. */
export function buildOutputFormatPrompt(format = ''): string | undefined {
  // An omitted format looks up the empty key, finds nothing, and the undefined passes through the
  // && below.
  const text = OUTPUT_FORMAT_PROMPTS.get(format);
  return text && `<output-format>${text}</output-format>`;
}
