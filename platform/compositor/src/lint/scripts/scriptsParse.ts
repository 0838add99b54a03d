import { Script } from 'node:vm';
import { parse } from 'acorn';
import { error, type Remark } from '../Finding';
import type { InlineScript, LintedPage } from '../LintedPage';

/** Compiled by the script engine itself, never run. */
export function scriptsParse({ scripts, text }: LintedPage): Remark[] {
  return scripts.flatMap((script) => {
    const { code, start, isModule } = script;
    if (isModule) return moduleProblem(script);
    try {
      new Script(code, { filename: 'page' });
      return [];
    } catch (problem) {
      // The engine tells the place only in the head of its trace: the line's number, the line, and a mark below.
      const { stack = '', message } = problem as Error;
      const [, line = '1', , mark = ''] = /^page:(\d+)\n(.*)\n( *)\^/.exec(stack) ?? [];
      const lineStart = code
        .split('\n')
        .slice(0, Number(line) - 1)
        .join('\n').length;
      const at = start + lineStart + (Number(line) > 1 ? 1 : 0) + mark.length;
      return [error('script-syntax', Math.min(at, text.length), `The script cannot be read: ${message}.`)];
    }
  });
}

function moduleProblem({ code, start }: InlineScript): Remark[] {
  try {
    parse(code, { ecmaVersion: 'latest', sourceType: 'module' });
    return [];
  } catch (problem) {
    const { pos = 0, message } = problem as SyntaxError & { pos?: number };
    return [error('script-syntax', start + pos, `The script cannot be read: ${message}.`)];
  }
}
