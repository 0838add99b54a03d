import { isSame } from '../../common/json';
import { isKeyPlaceholder, type McpServerConfig } from '../../common/settings';
import { showsSecret } from '../../platform/secrets';

type Texts = Pick<McpServerConfig, 'command' | 'args'>;

/** A quoted one may follow the name of its option, as in `--folder="My Films"`. */
const WORD = /([^\s"'=]*=)?(?:"([^"]*)"|'([^']*)')(?=\s|$)|\S+/g;

/**
 * A JSON list, or words separated by white space. What stands in quotes stays one; a backslash is one, as in the paths
 * of Windows.
 */
export function parseMcpArgs(args = ''): string[] {
  const text = args.trim();
  if (!text) return [];
  try {
    const list = JSON.parse(text);
    if (Array.isArray(list)) return list.map(String);
  } catch {}
  return [...text.matchAll(WORD)].map(([word, option = '', double, single]) =>
    (double ?? single) === undefined ? word : option + (double ?? single),
  );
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
  // Some programs write their options with one dash.
  const option = before.replace(/^-(?=[a-z]{2})/i, '--');
  const isNamed = option.startsWith('--') && !showsSecret(option) && showsSecret(`${option} ${text}`);
  return isNamed || isKeyPlaceholder(text) || showsSecret(text);
}
