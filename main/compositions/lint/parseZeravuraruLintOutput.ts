/*
 * Turns the mixed text of a linter run into findings and a summary. The JSON object is cut out of
 * the text and its records are brought into one shape. Findings, if there are any, decide the
 * summary; otherwise the linter's own counts do, and after them a plain ok.
 */
import type {
  ZeravuraruLintFinding,
  ZeravuraruLintResult,
  ZeravuraruLintSummary,
} from '../../../common/compositions';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';

type Verdict = Pick<ZeravuraruLintResult, 'findings' | 'summary' | 'rawText'>;

/**
 * Verdicts without findings share this one object, so nobody may change it.
 */
const NOTHING: ZeravuraruLintSummary = { errors: 0, warnings: 0, infos: 0 };

/** Reads the linter's verdict out of all it wrote; what holds none comes back as `rawText`. */
export function parseZeravuraruLintOutput(output: string): Verdict {
  // Notices go first, so that output of nothing else counts as empty and not as unreadable.
  const text = output
    .split(/\r?\n/)
    .filter((line) => line.trim() && !/zeravurarus (collects anonymous|telemetry)/i.test(line))
    .join('\n')
    .trim();
  if (!text) return { findings: [], summary: NOTHING };
  // Notes before and after the object are cut off. Without braces this is slice(-1, 0), an empty
  // string.
  const verdict = tryParseJson(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  return extractLintResult(verdict) ?? { findings: [], summary: NOTHING, rawText: text };
}

function extractLintResult(verdict: unknown): Verdict | undefined {
  if (!isPlainObject(verdict)) return undefined;
  const { errorCount, warningCount, ok } = verdict;
  const lists = [verdict.findings, verdict.issues, verdict.diagnostics];
  // A record that is no finding becomes an empty list, which flatMap drops.
  const findings = lists.flatMap((list) =>
    Array.isArray(list) ? list.flatMap((record) => normalizeLintFinding(record) ?? []) : [],
  );
  if (findings.length > 0) return { findings, summary: countFindings(findings) };
  if (typeof errorCount === 'number' || typeof warningCount === 'number') {
    // A count that is missing becomes NaN and then 0: {"errorCount": 2} gives 2 errors and 0
    // warnings.
    const [errors, warnings] = [Number(errorCount) || 0, Number(warningCount) || 0];
    return { findings, summary: { errors, warnings, infos: 0 } };
  }
  return ok === true ? { findings, summary: NOTHING } : undefined;
}

function normalizeLintFinding(record: unknown): ZeravuraruLintFinding | undefined {
  if (!isPlainObject(record)) return undefined;
  // An empty message is not replaced by the text; the record is dropped.
  const message = typeof record.message === 'string' ? record.message : textOf(record.text);
  if (!message) return undefined;
  const severity = record.severity ?? record.level;
  return {
    file: textOf(record.file) ?? textOf(record.path) ?? 'unknown',
    ...(typeof record.line === 'number' && { line: record.line }),
    ...(typeof record.column === 'number' && { column: record.column }),
    message,
    severity: severity === 'error' || severity === 'info' ? severity : 'warning',
    ...(typeof record.rule === 'string' && { rule: record.rule }),
  };
}

function countFindings(findings: readonly ZeravuraruLintFinding[]): ZeravuraruLintSummary {
  const count = (severity: string) => findings.filter((finding) => finding.severity === severity).length;
  return { errors: count('error'), warnings: count('warning'), infos: count('info') };
}
