import { isPlainObject, tryParseJson } from '../../../common/json';
import { BROWSER_CONTROL_SERVER_NAME } from '../../../common/settings';
import { t } from '../../language';

/** The tool was not reached, or did not answer. */
export class ToolCallFailed extends Error {}

/** It was asked, and the work may have been done. */
export class ToolUnanswered extends ToolCallFailed {}

/** Calls a tool of the user's browser, and reads the JSON that it answers. */
export async function callBrowserTool(toolName: string, args: Record<string, unknown>): Promise<unknown> {
  const answer = await appBridge.mcp.callTool({ serverName: BROWSER_CONTROL_SERVER_NAME, toolName, args });
  if (!answer.success) {
    if (answer.code === 'TOOL_UNANSWERED') throw new ToolUnanswered(t('publishing.unanswered'));
    throw new ToolCallFailed(answer.error || t('publishing.requestFailed'));
  }
  const { result } = answer.data;
  const text = textOf(result);
  if (isPlainObject(result) && result.isError) throw new Error(text || t('publishing.requestFailed'));
  const value = text && tryParseJson(text);
  if (!value) throw new Error(t('publishing.noAnswer'));
  return value;
}

function textOf(result: unknown): string | undefined {
  const content = isPlainObject(result) && result.content ? result.content : result;
  if (typeof content === 'string') return content;
  const texts = Array.isArray(content) ? content.filter((part) => part?.type === 'text') : [];
  return texts[0]?.text;
}
