/** How many findings of a composition's check the render dialog lists. */
export const LINT_FINDINGS_VISIBLE_MAX = 8;

export function splitVisibleFindings<Finding>(findings: readonly Finding[], max: number) {
  return { visible: findings.slice(0, max), hiddenCount: Math.max(0, findings.length - max) };
}

export function hasLintDetails(
  findings: readonly unknown[],
  summary: { errors: number; warnings: number; infos: number },
  rawText: string,
): boolean {
  return findings.length > 0 || rawText.trim() !== '' || summary.errors > 0 || summary.warnings > 0;
}
