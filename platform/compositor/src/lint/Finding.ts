import type { Span } from '../composition/pageElements';

export interface Finding {
  severity: 'error' | 'warning';
  rule: string;
  file: string;
  line: number;
  column: number;
  /** Says what to do: agents mend the page by it. */
  message: string;
}

/** What a rule answers; where it stands becomes line and column later. */
export interface Remark extends Pick<Finding, 'severity' | 'rule' | 'message'> {
  at: Span | number;
}

export function error(rule: string, at: Remark['at'], message: string): Remark {
  return { severity: 'error', rule, at, message };
}

export function warning(rule: string, at: Remark['at'], message: string): Remark {
  return { severity: 'warning', rule, at, message };
}

export function toFinding(text: string, { at, ...remark }: Remark): Finding {
  const offset = typeof at === 'number' ? at : at.start;
  const before = text.slice(0, offset).split('\n');
  return { ...remark, file: 'index.html', line: before.length, column: before.at(-1)!.length + 1 };
}
