// What every change of an open canvas goes through.

/** A value as it is, or made from the current one. */
export function valueOrUpdate<Value>(current: Value, given: Value | ((current: Value) => Value)): Value {
  return typeof given === 'function' ? (given as (current: Value) => Value)(current) : given;
}

/** There is something to save; each change counts, so that one during a save is seen. */
export function markCanvasDirty({ changeVersion }: { changeVersion: number }) {
  return { isDirty: true, changeVersion: changeVersion + 1 };
}

/** Choosing a node is no edit. */
export function hasNonSelectChange(changes: readonly { type: string }[]): boolean {
  return changes.some(({ type }) => type !== 'select');
}
