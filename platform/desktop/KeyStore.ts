/** The operating system's own store for secrets. */
export interface KeyStore {
  /** False when there is none, or when it cannot be loaded; the other members then throw. */
  isAvailable(): boolean;
  get(service: string, account: string): string | null;
  set(service: string, account: string, value: string): void;
  /** True when there was something to delete. */
  delete(service: string, account: string): boolean;
}
