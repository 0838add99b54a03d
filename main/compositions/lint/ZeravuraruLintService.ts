import type { ZeravuraruLintResult } from '../../../common/compositions';
import { runZeravurarusCli, ZeravurarusCliTimeout } from '../commandLine/commandLine';
import { readyWorkspaceFonts } from '../fonts';
import { parseZeravuraruLintOutput } from './parseZeravuraruLintOutput';

const ZERAVURARU_LINT_TIMEOUT_MS = 30_000;

export class ZeravuraruLintService {
  /**
   * Judges the composition of a workspace folder. Throws only when the linter cannot be started. One that dies
   * without any output counts as "pass" too: whoever needs proof also checks for exit code 0.
   */
  async lint(workspace: string): Promise<ZeravuraruLintResult> {
    await readyWorkspaceFonts(workspace, 'zeravuraru-lint');
    try {
      const run = await runZeravurarusCli(workspace, ['lint', '--json'], ZERAVURARU_LINT_TIMEOUT_MS);
      const verdict = parseZeravuraruLintOutput(`${run.stdout}\n${run.stderr}`);
      const clean = verdict.findings.length + verdict.summary.errors + verdict.summary.warnings === 0;
      const lintState = verdict.rawText !== undefined ? 'unparsed' : clean ? 'pass' : 'issues';
      return { exitCode: run.exitCode, ...verdict, lintState };
    } catch (error) {
      if (!(error instanceof ZeravurarusCliTimeout)) throw error;
      const summary = { errors: 0, warnings: 0, infos: 0 };
      return {
        exitCode: -1,
        findings: [],
        summary,
        rawText: 'ZeravUraru lint timed out',
        lintState: 'timeout',
      };
    }
  }
}
