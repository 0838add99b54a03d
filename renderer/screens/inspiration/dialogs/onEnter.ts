import type { KeyboardEvent } from 'react';

/** Enter does the main action, but not the one that ends a Chinese word. */
export function onEnter(act: () => void) {
  return (event: KeyboardEvent) => {
    if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.repeat) return;
    event.preventDefault();
    act();
  };
}
