import type { ZeravuraruLintResult } from '../../../common/compositions';
import type { t as translate } from '../../language';

export type RenderDialogMode = 'render' | 'studio';

/** Where the check of a composition stands. A check that cannot run keeps the dialog from going on. */
export type LintCheck =
  | { phase: 'loading' }
  | { phase: 'ready'; result: ZeravuraruLintResult }
  | { phase: 'blocked'; reason: string };

export type LintLook = 'plain' | 'pass' | 'warning' | 'danger';

export function hasOnlyWarnings({ lintState, summary }: ZeravuraruLintResult): boolean {
  return lintState === 'issues' && summary.errors === 0 && summary.warnings > 0;
}

/** The one line that says how the check went. */
export function describeCheck(
  check: LintCheck,
  mode: RenderDialogMode,
  t: typeof translate,
): { text: string; look: LintLook } {
  const family = `pipeline.${mode}Dialog`;
  if (check.phase === 'loading') return { text: t(`${family}.lintChecking`), look: 'plain' };
  if (check.phase === 'blocked') {
    return { text: check.reason || t(`${family}.lintUnavailable`), look: 'danger' };
  }
  const { lintState, summary } = check.result;
  switch (lintState) {
    case 'pass':
      // A check that died in silence has found nothing, and proved nothing.
      return check.result.exitCode === 0
        ? { text: t(`${family}.lintPass`), look: 'pass' }
        : { text: t(`${family}.lintUnparsed`), look: 'warning' };
    case 'timeout':
      return { text: t(`${family}.lintTimeout`), look: 'warning' };
    case 'unparsed':
      return { text: t(`${family}.lintUnparsed`), look: 'warning' };
    case 'issues': {
      const { errors, warnings } = summary;
      return hasOnlyWarnings(check.result)
        ? { text: t('pipeline.lintWarningsOnly', { warnings }), look: 'warning' }
        : { text: t(`${family}.lintIssues`, { errors, warnings }), look: 'danger' };
    }
  }
}
