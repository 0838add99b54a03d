/**
 * What the tools, hooks and model choice of one run share: one map, the same object for the run and its sub-agents.
 * Never sent to a model.
 */
export class RequestContext {
  readonly #values: Map<string, unknown>;

  constructor(entries: Iterable<readonly [string, unknown]> = []) {
    this.#values = new Map(entries);
  }

  get(key: string): unknown {
    return this.#values.get(key);
  }

  set(key: string, value: unknown): void {
    this.#values.set(key, value);
  }

  has(key: string): boolean {
    return this.#values.has(key);
  }

  delete(key: string): void {
    this.#values.delete(key);
  }

  entries(): Iterable<[string, unknown]> {
    return this.#values.entries();
  }

  /** The entries that are texts: all that can be stored. */
  texts(): Record<string, string> {
    return Object.fromEntries(
      [...this.#values].filter((entry): entry is [string, string] => typeof entry[1] === 'string'),
    );
  }

  /** The value of `key` when it is a text that is not blank. */
  text(key: string): string | undefined {
    const value = this.#values.get(key);
    return typeof value === 'string' && value.trim() !== '' ? value : undefined;
  }
}
