/** The true ones, taken before the page can see them. */
export const real = {
  frame: window.requestAnimationFrame.bind(window),
  after: window.setTimeout.bind(window),
  now: performance.now.bind(performance),
  fetch: window.fetch.bind(window),
};

let milliseconds = 0;
let waiting = new Map<number, FrameRequestCallback>();
let due = new Map<number, FrameRequestCallback>();
let lastCallback = 0;
let randomState = 1;

/**
 * Replaces the page's time and chance. Several browsers draw one film, each some frames of it, so that
 * a frame may depend on nothing but its time.
 */
export function installFilmClock(epoch: number): void {
  const now = (): number => epoch + milliseconds;
  window.Date = new Proxy(Date, {
    construct: (date, args, target) => Reflect.construct(date, args.length > 0 ? args : [now()], target),
    apply: (date) => new date(now()).toString(),
    get: (date, key) => (key === 'now' ? now : Reflect.get(date, key)),
  });
  performance.now = () => milliseconds;
  window.requestAnimationFrame = (callback) => {
    waiting.set(++lastCallback, callback);
    return lastCallback;
  };
  window.cancelAnimationFrame = (id) => void (waiting.delete(id) || due.delete(id));
  Math.random = random;
}

export function setFilmClock(time: number): void {
  milliseconds = time * 1000;
  randomState = Math.imul(Math.round(milliseconds * 16) + 1, 0x9e3779b1);
}

/** Calls what the page wants done before the next frame. */
export function runFrameCallbacks(): void {
  due = waiting;
  waiting = new Map();
  for (const callback of due.values()) {
    try {
      callback(milliseconds);
    } catch (error) {
      reportError(error);
    }
  }
}

/** mulberry32: small, and even enough for sparks and snow. */
function random(): number {
  randomState = (randomState + 0x6d2b79f5) | 0;
  let mixed = Math.imul(randomState ^ (randomState >>> 15), 1 | randomState);
  mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
  return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
}
