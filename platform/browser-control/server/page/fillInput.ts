/** Runs in the page: fills a field in such a way that the page notices. Answers what stands there now. */
export function fillInput(selector: string, value: string): string {
  const element = document.querySelector<HTMLElement>(selector);
  if (!element) throw new Error(`There is no field "${selector}" on this page.`);
  element.focus();
  if (element instanceof HTMLSelectElement) {
    const option = Array.from(element.options).find((option) =>
      [option.value, option.text.trim()].includes(value),
    );
    if (!option) throw new Error(`The list "${selector}" has no entry "${value}".`);
    element.value = option.value;
  } else if (element instanceof HTMLInputElement || element instanceof HTMLTextAreaElement) {
    // Pages that keep the value themselves replace the setter of their fields: theirs would notice no change.
    const kind = element instanceof HTMLInputElement ? HTMLInputElement : HTMLTextAreaElement;
    Object.getOwnPropertyDescriptor(kind.prototype, 'value')?.set?.call(element, value);
  } else if (element.isContentEditable) {
    getSelection()?.selectAllChildren(element);
    document.execCommand('insertText', false, value);
    return element.innerText;
  } else {
    throw new Error(`"${selector}" is no field that can be filled in.`);
  }
  element.dispatchEvent(new InputEvent('input', { bubbles: true, data: value, inputType: 'insertText' }));
  element.dispatchEvent(new Event('change', { bubbles: true }));
  return element.value;
}
