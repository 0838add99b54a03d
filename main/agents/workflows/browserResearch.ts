import type { ToolMap } from '../../../platform/agents';
import { listMcpAgentTools } from '../../toolServers';

/** For whoever may look into platforms, not only into search results. */
export const BROWSER_RESEARCH_RULES = `## Browser Research Rules

When the user mentions "浏览器访问", names a platform site (小红书, 知乎, 贴吧, 微博, B站) or asks to visit websites:

1. Read pages with navigate, then get_web_content.
2. Click with click_element and a CSS selector. Avoid inject_script without an explicit return value.
3. Prefer get_web_content over screenshots unless the visual layout matters.
4. Do not rely on search results alone when browser access was asked for.
5. The user allows each site once. Where a site stays closed, go on without it.`;

/** Whether one of the connected tool servers drives a browser. Others, such as one for notes, explain themselves. */
export function canBrowse(serverTools: ToolMap): boolean {
  return Object.keys(serverTools).some((id) => id.endsWith('_navigate'));
}

/** How to use a browser through the connected tool servers; nothing when there is none. */
function buildBrowserMcpToolsPrompt(serverTools: ToolMap): string | undefined {
  if (!canBrowse(serverTools)) return undefined;
  const tools = Object.values(serverTools);
  const browsers = tools.filter(({ id }) => id.endsWith('_navigate')).map(({ server }) => server);
  const names = tools.filter(({ server }) => browsers.includes(server)).map(({ id }) => id);
  return `## Browser MCP Tools Available

Connected MCP tools: ${names.join(', ')}

1. Navigate to the target address, such as https://www.xiaohongshu.com/explore
2. Read the page with get_web_content, or with read_page (accessibility tree).
3. Interact with click_element or fill_input (CSS selector and value).
4. Use screenshot only when text is not enough: screenshots are large and slow.
5. See the open tabs with list_tabs.

inject_script must neither open new windows nor change the page's address: use the navigate tool for that. Wait briefly after navigating before you read.`;
}

/** What the orchestrator is told about the tool servers; nothing without a browser. */
export async function describeToolServers(): Promise<string | undefined> {
  const section = buildBrowserMcpToolsPrompt(await listMcpAgentTools());
  return section && `${section}\n\n${BROWSER_RESEARCH_RULES}`;
}
