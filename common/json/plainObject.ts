/** A record with keys: neither null nor a list. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** The value of a key that comes from outside: "constructor" is a key of no table. */
export function ownValue<Value>(
  table: Readonly<Record<string, Value>>,
  key: string | undefined,
): Value | undefined {
  return key !== undefined && Object.hasOwn(table, key) ? table[key] : undefined;
}

/** A copy without the fields that have no value. */
export function presentFields<Fields extends object>(fields: Fields): Fields {
  const present = Object.entries(fields).filter(([, value]) => value !== undefined && value !== null);
  return Object.fromEntries(present) as Fields;
}

/** A copy that holds only what JSON can say; what it cannot is left out, as is everything below the greatest depth. */
export function toJsonSafeValue(value: unknown, depth = 0, greatestDepth = 10): unknown {
  if (depth > greatestDepth) return undefined;
  if (value === null || ['string', 'number', 'boolean'].includes(typeof value)) return value;
  if (typeof value !== 'object') return undefined;
  const copy = (part: unknown) => toJsonSafeValue(part, depth + 1, greatestDepth);
  if (Array.isArray(value)) return value.map(copy).filter((part) => part !== undefined);
  const entries = Object.entries(value).map(([key, part]) => [key, copy(part)] as const);
  return Object.fromEntries(entries.filter(([, part]) => part !== undefined));
}
