/**
 * Calls an event's listeners synchronously, in the order they were added.
 */
export class Emitter<Events> {
  private readonly listeners = new Map<keyof Events, Set<(event: never) => void>>();

  on<E extends keyof Events>(event: E, listener: (event: Events[E]) => void): () => void {
    const audience = this.listeners.get(event) ?? new Set();
    // A listener added twice for one event is held once, so either returned function removes it.
    this.listeners.set(event, audience.add(listener));
    return () => {
      audience.delete(listener);
    };
  }

  emit<E extends keyof Events>(event: E, value: Events[E]): void {
    // Runs over a copy: a listener removed meanwhile is still called, one added waits for the next
    // emit.
    for (const listener of [...(this.listeners.get(event) ?? [])]) {
      // One failing listener must not keep a window open or the program from quitting.
      try {
        (listener as (event: Events[E]) => void)(value);
      } catch (error) {
        console.error(`A listener of "${String(event)}" failed:`, error);
      }
    }
  }
}
