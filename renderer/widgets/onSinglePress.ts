/**
 * A press of a whole card: only the first half of a double click is one. The second was meant for a small button on the
 * card that has made way, or would take back what the first has marked.
 */
export function onSinglePress(act: () => void) {
  return ({ detail }: { detail: number }): void => {
    if (detail !== 2) act();
  };
}
