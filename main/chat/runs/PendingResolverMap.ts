interface Waiter<Value> {
  resolve(value: Value): void;
  reject(error: Error): void;
}

/** Where one who asks and one who answers meet: at most one waits under a key, and is answered once. */
export class PendingResolverMap<Value> {
  private readonly pending = new Map<string, Waiter<Value>>();

  /** A newer question under the same key ends the older one. */
  wait(key: string): Promise<Value> {
    this.pending.get(key)?.reject(new Error('Asked anew'));
    return new Promise((resolve, reject) => this.pending.set(key, { resolve, reject }));
  }

  has(key: string): boolean {
    return this.pending.has(key);
  }

  /** Answers whether anybody waited. */
  resolve(key: string, value: Value): boolean {
    const waiter = this.pending.get(key);
    this.pending.delete(key);
    waiter?.resolve(value);
    return waiter !== undefined;
  }

  /** Answers how many waited under keys that begin so. */
  rejectMatching(prefix: string, error: Error): number {
    const matching = [...this.pending].filter(([key]) => key.startsWith(prefix));
    for (const [key, waiter] of matching) {
      this.pending.delete(key);
      waiter.reject(error);
    }
    return matching.length;
  }
}
