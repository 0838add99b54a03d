let patient: unknown;

/** For `fetch`, which gives up after five silent minutes: how long to wait is for its caller to say. */
export function patientDispatcher(): unknown {
  if (!patient) {
    void globalThis.Response; // loads fetch, and with it the dispatcher
    const common = (globalThis as Record<symbol, unknown>)[Symbol.for('undici.globalDispatcher.1')];
    const Dispatcher = common?.constructor as (new (options: object) => unknown) | undefined;
    // Another kind, such as a proxy's, has settings of its own that must hold here too.
    if (Dispatcher?.name !== 'Agent') return common;
    patient = new Dispatcher({ headersTimeout: 0, bodyTimeout: 0 });
  }
  return patient;
}
