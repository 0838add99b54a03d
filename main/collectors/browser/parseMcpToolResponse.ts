import { isPlainObject, textOf } from '../../../common/json';

/** What a page script answers. Each adds fields of its own. */
export interface PageScriptResult {
  status?: unknown;
  message?: unknown;
  code?: unknown;
  /** With the status "navigating": the page in which the script wants to run again. */
  target_url?: unknown;
  [field: string]: unknown;
}

/** Reads the answer of a tool server. Fails with the server's own words where it refuses, or says nothing of use. */
export function parseMcpToolResponse(response: unknown): PageScriptResult {
  if (isPlainObject(response)) {
    const { isError, content, text, message, status } = response;
    const said = Array.isArray(content)
      ? content.find((item) => isPlainObject(item) && item.type === 'text' && typeof item.text === 'string')
      : undefined;
    if (isError === true)
      throw new Error(firstLine(said?.text ?? text) || trimmed(message) || 'MCP tool error');
    const result = readResult(said?.text) ?? readResult(text);
    if (result) return result;
    if (status !== undefined) return response;
  }
  const result = readResult(response);
  if (result) return result;
  throw new Error('Unable to parse MCP tool response');
}

function readResult(text: unknown): PageScriptResult | undefined {
  if (!textOf(text)) return undefined;
  const value = parseJsonIn(text as string);
  if (Array.isArray(value)) return { status: 'success', data: value };
  return isPlainObject(value) ? value : undefined;
}

/** Servers put warnings before the JSON; where there is none, the first line is what went wrong. */
function parseJsonIn(text: string): unknown {
  const whole = text.trim();
  const rest = whole.replace(/^⚠\s*RISK:[\s\S]*?\n\s*\n/, '').trim();
  const start = rest.search(/[[{]/);
  const json = start > 0 ? rest.slice(start) : rest;
  try {
    return JSON.parse(json);
  } catch (error) {
    if (firstLine(whole) && start < 0) throw new Error(firstLine(whole));
    throw error;
  }
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
const firstLine = (value: unknown) => trimmed(value).split('\n')[0]!.trim();
