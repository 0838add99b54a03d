/**
 * The result of `work`, or a rejection with the signal's reason as soon as it is aborted. A race against one promise for
 * the whole run would keep every result until the run ends; here nothing stays behind.
 */
export function unlessAborted<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason);
    if (signal.aborted) abort();
    else signal.addEventListener('abort', abort);
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', abort));
  });
}
