export interface ZeravuraruLintFinding {
  /** "unknown" when the linter named none. */
  file: string;
  line?: number;
  column?: number;
  message: string;
  severity: 'error' | 'warning' | 'info';
  rule?: string;
}

export interface ZeravuraruLintSummary {
  errors: number;
  warnings: number;
  infos: number;
}

/** What the check of a composition found. */
export interface ZeravuraruLintResult {
  exitCode: number;
  findings: ZeravuraruLintFinding[];
  summary: ZeravuraruLintSummary;
  /** What the linter wrote, when it could not be read as a verdict. */
  rawText?: string;
  lintState: 'pass' | 'issues' | 'unparsed' | 'timeout';
}

/** Whether a composition may be rendered: a linter that died or ended with an error has found nothing good. */
export function hasPassedLint({
  exitCode,
  summary,
}: Pick<ZeravuraruLintResult, 'exitCode' | 'summary'>): boolean {
  return exitCode === 0 && summary.errors === 0;
}

/** The findings as the short text that agents read. */
export function formatZeravuraruLintText(
  findings: readonly ZeravuraruLintFinding[],
  { errors, warnings }: ZeravuraruLintSummary,
  rawText?: string,
): string {
  if (findings.length === 0 && rawText) return rawText;
  const lines = findings.map((finding) => `[${finding.severity}] ${describeFinding(finding)}`);
  return [`ZeravUraru lint (${errors} errors, ${warnings} warnings)`, ...lines].join('\n');
}

/** "index.html:12 Missing a duration" */
export function describeFinding({ file, line, message }: ZeravuraruLintFinding): string {
  return `${file}${line === undefined ? '' : `:${line}`} ${message}`;
}
