export const HIDDEN = '***';

/** Hidden before, be it wholly or up to its first and last letters. */
export function isHidden(value: string): boolean {
  return /^(?:\w+\s+)?(?:\*{3,}|\S{4}\.\.\.\S{4})$/.test(value);
}
