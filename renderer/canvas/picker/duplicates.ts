import { type ImportDecision, type StockMediaItem, stockMediaFileName } from '../../stores';

/** The items whose files the project has already, with what the user wants done with them. */
export function buildDuplicatePlan(
  items: readonly StockMediaItem[],
  existing: ReadonlySet<string>,
  action: ImportDecision['action'],
): ImportDecision[] {
  return items
    .map((item) => ({ item, fileName: stockMediaFileName(item), action }))
    .filter(({ fileName }) => existing.has(fileName));
}
