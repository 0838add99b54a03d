const STEP_MS = 5000;
/** A step that took so much longer was a computer asleep, or too busy to hear anybody. */
const LATE_MS = 1000;

/**
 * Calls back once this time has passed awake; the answer ends the waiting. On waking what a service has sent meanwhile
 * still lies there unread: it must not find its time up.
 */
export function afterAwake(ms: number, callback: () => void): () => void {
  let left = ms;
  let timer: NodeJS.Timeout;
  const wait = () => {
    const step = Math.min(left, STEP_MS);
    const start = performance.now();
    timer = setTimeout(() => {
      if (performance.now() - start < step + LATE_MS) left -= step;
      if (left > 0) wait();
      else callback();
    }, step);
  };
  wait();
  return () => clearTimeout(timer);
}
