import { isPlainObject, isSame } from '../json';

type Fields = Record<string, unknown>;

/**
 * Applies what an editor changed between `base` and `edited` to `current`, which may have moved on since:
 * a field that the editor left alone keeps its current value. Records are merged field by field, anything
 * else as a whole; a field missing from `edited` is removed.
 */
export function mergeChanges<T extends object>(current: T, base: object, edited: object): T {
  const merged: Fields = { ...(current as Fields) };
  const [before, after] = [base as Fields, edited as Fields];
  for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
    if (isSame(before[key], after[key])) continue;
    // Two may each have begun the same record.
    const known = before[key] ?? {};
    if (after[key] === undefined) delete merged[key];
    else if (isPlainObject(known) && isPlainObject(after[key]) && isPlainObject(merged[key])) {
      merged[key] = mergeChanges(merged[key], known, after[key]);
    } else merged[key] = after[key];
  }
  return merged as T;
}
