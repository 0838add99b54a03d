type Value = string | number | boolean | null;
export type ListCondition = [column: string, operator: 'in', values: readonly (string | number)[]];
/** `is` compares with null, true or false. */
export type Condition = [column: string, operator: 'eq' | 'lte' | 'gt' | 'is', value: Value] | ListCondition;

export interface TableQuery {
  /** Columns, joined tables included: "*, categories!inner(id, name)". All by default. */
  select?: string;
  /** All must hold. */
  where?: Condition[];
  /** At least one of each group must hold. */
  anyOf?: Condition[][];
  /** "sort_order" or "submitted_at.desc". */
  order?: string[];
  limit?: number;
  offset?: number;
  /** Also count all matching rows. */
  count?: boolean;
}

/** The query as the parameters of the address. */
export function searchOf(query: TableQuery): URLSearchParams {
  const search = new URLSearchParams({ select: (query.select ?? '*').replace(/\s+/g, '') });
  for (const condition of query.where ?? []) search.append(condition[0], filterOf(condition));
  for (const group of query.anyOf ?? []) {
    search.append(
      'or',
      `(${group.map((condition) => `${condition[0]}.${filterOf(condition, true)}`).join(',')})`,
    );
  }
  if (query.order)
    search.set('order', query.order.map((key) => (key.includes('.') ? key : `${key}.asc`)).join(','));
  if (query.limit !== undefined) search.set('limit', String(query.limit));
  if (query.offset !== undefined) search.set('offset', String(query.offset));
  return search;
}

function filterOf([, operator, value]: Condition, isInGroup = false): string {
  const quote = (text: Value) => `"${String(text).replace(/["\\]/g, '\\$&')}"`;
  if (operator === 'in') return `in.(${value.map(quote).join(',')})`;
  // Commas and brackets would end the condition inside a group.
  return `${operator}.${isInGroup && typeof value === 'string' ? quote(value) : value}`;
}
