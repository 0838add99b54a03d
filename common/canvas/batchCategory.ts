/** The nodes of one kind in a batch run. */
export interface BatchCategoryCounts {
  total: number;
  /** Still to be made. */
  pending: number;
}

export function isBatchCategoryComplete({ total, pending }: BatchCategoryCounts): boolean {
  return total > 0 && pending === 0;
}
