/*
 * Judges the film in the current folder and prints its findings, as text or JSON. The text of the
 * workspace is judged first; only a project without errors so far is also tried as a running film.
 * Both steps share one `NamedFiles` and one scratch folder, and the remarks of the trial go in
 * front of the other findings.
 */
import { gsapFiles } from '../assets';
import { openWorkspace, type Workspace } from '../composition/Workspace';
import { NamedFiles } from '../files/NamedFiles';
import { type Finding, toFinding } from '../lint/Finding';
import { lintWorkspace } from '../lint/lintWorkspace';
import { readArguments } from '../readArguments';
import { makeScratchFolder } from '../running';

/** Whoever asks for a judgement waits for it; a film has more time. */
const FETCH_LIMIT_MS = 10_000;

export async function run(args: string[]): Promise<number> {
  const { values } = readArguments(args, { json: { type: 'boolean', default: false } });
  const findings = await judge(openWorkspace(process.cwd()));
  const errorCount = findings.filter(({ severity }) => severity === 'error').length;
  // Whatever is not an error counts as a warning.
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
  // Warnings alone leave the exit code at 0.
  return errorCount > 0 ? 1 : 0;
}

async function judge(workspace: Workspace): Promise<Finding[]> {
  const scratch = await makeScratchFolder();
  // One clock for all fetching: it starts here and is shared by the files and the linter, so
  // several slow addresses do not each get ten seconds.
  const fetching = AbortSignal.timeout(FETCH_LIMIT_MS);
  const files = new NamedFiles(workspace, scratch, fetching);
  const findings = await lintWorkspace(workspace, gsapFiles(), files, fetching);
  // One error already decides the verdict, and after the time limit a trial would only add to the
  // wait. In both cases the findings so far are the answer.
  const isSettled = findings.some(({ severity }) => severity === 'error') || fetching.aborted;
  if (isSettled || !workspace.isProject) return findings;
  // Loaded when it is needed: most pages with faults are known by their text.
  const { tryFilm } = await import('../lint/tryFilm');
  const remarks = await tryFilm(workspace, files, scratch);
  return [...remarks.map((remark) => toFinding('', remark)), ...findings];
}
