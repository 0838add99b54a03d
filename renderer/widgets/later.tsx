import { type ComponentType, lazy, useState } from 'react';

/** `undefined` once the window has come to rest. */
let waiting: (() => Promise<unknown>)[] | undefined = [];

/**
 * A part of the window that its first page does without: its code comes when the window has come to rest, or when the
 * part is first shown. Whoever shows it holds a `Suspense` around it. One that is at hand is drawn at once: `lazy` alone
 * would leave its place empty for a third of a second, the first time.
 */
export function later<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let AtHand: ComponentType<Props> | undefined;
  const fetch = async () => {
    AtHand = await load();
    return { default: AtHand };
  };
  if (waiting) waiting.push(fetch);
  else void fetchWhenIdle([fetch]);
  const Awaited = lazy(fetch) as ComponentType<Props>;
  // biome-ignore lint/correctness/noComponentHookFactories: each part is made once, when its file is read
  return function Part(props) {
    // The same for as long as it is shown, or it would lose its state.
    const [Shown] = useState(() => AtHand ?? Awaited);
    return <Shown {...props} />;
  };
}

/** Has what comes later at hand before its doors are opened, and what that brings along. */
export function fetchLaterParts(): void {
  void fetchWhenIdle(waiting ?? []);
  waiting = undefined;
}

/** One after the other, whenever there is nothing else to do: together they would stop the window for half a second. */
async function fetchWhenIdle(fetches: (() => Promise<unknown>)[]): Promise<void> {
  for (const fetch of fetches) {
    await new Promise((resolve) => requestIdleCallback(resolve, { timeout: 3000 }));
    await fetch().catch(() => {});
  }
}
