import { gsapFiles } from '../assets';
import { openWorkspace } from '../composition/Workspace';
import { lintWorkspace } from '../lint/lintWorkspace';
import { readArguments } from '../readArguments';

export async function run(args: string[]): Promise<number> {
  const { values } = readArguments(args, { json: { type: 'boolean', default: false } });
  const findings = await lintWorkspace(openWorkspace(process.cwd()), gsapFiles());
  const errorCount = findings.filter(({ severity }) => severity === 'error').length;
  const warningCount = findings.length - errorCount;
  if (values.json) {
    const verdict = { ok: errorCount === 0, errorCount, warningCount, findings };
    process.stdout.write(`${JSON.stringify(verdict, null, 2)}\n`);
  } else {
    const lines = findings.map(
      ({ severity, file, line, column, message }) => `${file}:${line}:${column} ${severity}: ${message}`,
    );
    process.stdout.write(`${[...lines, `${errorCount} errors, ${warningCount} warnings`].join('\n')}\n`);
  }
  return errorCount > 0 ? 1 : 0;
}
