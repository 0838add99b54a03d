/*
 * Turns the result of a composition check into what the render dialog shows: one line of text with
 * a look, a capped list of findings, and whether there is any detail to show besides. The
 * functions are pure and keep no state. describeCheck deals with loading and failure first, and
 * only then reads the lint result itself.
 */
import type { ZeravuraruLintResult } from '../../../common/compositions';
import { messageOf } from '../../../common/errors';
import type { t as translate } from '../../language';
import type { Loaded } from '../../stores';

export type RenderDialogMode = 'render' | 'studio';

type LintLook = 'plain' | 'pass' | 'warning' | 'danger';

export function hasOnlyWarnings({ lintState, summary }: ZeravuraruLintResult): boolean {
  return lintState === 'issues' && summary.errors === 0 && summary.warnings > 0;
}

/** The one line that says how the check went. */
export function describeCheck(
  check: Loaded<ZeravuraruLintResult>,
  mode: RenderDialogMode,
  t: typeof translate,
): { text: string; look: LintLook } {
  // Most texts exist once for each mode, so 'studio' reads from pipeline.studioDialog. The text
  // for warnings alone is shared by both modes.
  const family = `pipeline.${mode}Dialog`;
  if (check.state === 'loading') return { text: t(`${family}.lintChecking`), look: 'plain' };
  if (check.state === 'failed') {
    return { text: messageOf(check.error, t(`${family}.lintUnavailable`)), look: 'danger' };
  }
  const { lintState, summary, exitCode } = check.value;
  switch (lintState) {
    case 'pass':
      // A check that died in silence has found nothing, and proved nothing.
      return exitCode === 0
        ? { text: t(`${family}.lintPass`), look: 'pass' }
        : { text: t(`${family}.lintUnparsed`), look: 'warning' };
    case 'timeout':
      return { text: t(`${family}.lintTimeout`), look: 'warning' };
    case 'unparsed':
      return { text: t(`${family}.lintUnparsed`), look: 'warning' };
    case 'issues': {
      const { errors, warnings } = summary;
      // With 0 errors and 3 warnings the look is 'warning'. With 1 error, or with both counts at
      // zero, it is 'danger'.
      return hasOnlyWarnings(check.value)
        ? { text: t('pipeline.lintWarningsOnly', { warnings }), look: 'warning' }
        : { text: t(`${family}.lintIssues`, { errors, warnings }), look: 'danger' };
    }
  }
}

/** How many findings the dialog lists. */
export const LINT_FINDINGS_VISIBLE_MAX = 8;

export function splitVisibleFindings<Finding>(findings: readonly Finding[], max: number) {
  // Ten findings with a max of 8 give 8 visible and 2 hidden. Five give 5 visible, and the
  // difference of -3 is held at 0.
  return { visible: findings.slice(0, max), hiddenCount: Math.max(0, findings.length - max) };
}

export function hasLintDetails(
  findings: readonly unknown[],
  summary: { errors: number; warnings: number; infos: number },
  rawText: string,
): boolean {
  // Infos alone do not count as details, and neither does raw text made of blanks.
  return findings.length > 0 || rawText.trim() !== '' || summary.errors > 0 || summary.warnings > 0;
}
