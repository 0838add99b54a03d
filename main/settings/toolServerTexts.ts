import { isSame } from '../../common/json';
import { isKeyPlaceholder, type McpServerConfig } from '../../common/settings';
import { showsSecret } from '../../platform/secrets';

type Texts = Pick<McpServerConfig, 'command' | 'args'>;

/** A JSON list, or words separated by white space. */
export function parseMcpArgs(args = ''): string[] {
  const text = args.trim();
  if (!text) return [];
  try {
    const list = JSON.parse(text);
    if (Array.isArray(list)) return list.map(String);
  } catch {}
  return text.split(/\s+/);
}

/**
 * The program or address of a tool server and its arguments, each of which `map` has replaced when it holds a secret or
 * the placeholder of one: "postgres://anna:password@host", or what follows "--api-key".
 */
export function mapSecretTexts({ command, args }: Texts, map: (text: string) => string): Texts {
  const list = parseMcpArgs(args);
  const mapped = list.map((text, at) => (holdsSecret(text, list[at - 1]) ? map(text) : text));
  return {
    command: command && holdsSecret(command) ? map(command) : command,
    args: isSame(list, mapped) ? args : JSON.stringify(mapped),
  };
}

function holdsSecret(text: string, before = ''): boolean {
  const isNamed = before.startsWith('--') && !showsSecret(before) && showsSecret(`${before} ${text}`);
  return isNamed || isKeyPlaceholder(text) || showsSecret(text);
}
