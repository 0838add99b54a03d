/**
 * Has Ctrl+Z in a field of several lines take back what was typed in one go. React writes each new text into the field's
 * `defaultValue` too, and the browser takes any change of that for the end of a step. Once a field is on the page, nobody
 * here reads it.
 */
export function keepTypedSteps(): void {
  const { prototype } = HTMLTextAreaElement;
  const original = Object.getOwnPropertyDescriptor(prototype, 'defaultValue')!;
  Object.defineProperty(prototype, 'defaultValue', {
    ...original,
    set(this: HTMLTextAreaElement, text: string) {
      if (!this.isConnected) original.set!.call(this, text);
    },
  });
}
