import { act, type ReactElement } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import { type InitialEntry, MemoryRouter, useLocation } from 'react-router';
import { Tooltips } from './widgets';

Object.assign(globalThis, { IS_REACT_ACT_ENVIRONMENT: true });

/** Shows an element as the main window would, on a path of its own. */
export async function renderForTest(element: ReactElement, path: InitialEntry = '/') {
  const container = document.body.appendChild(document.createElement('div'));
  const root: Root = createRoot(container);
  await act(async () =>
    root.render(
      <Tooltips>
        <MemoryRouter initialEntries={[path]}>
          {element}
          <Place />
        </MemoryRouter>
      </Tooltips>,
    ),
  );
  return {
    container,
    path: () => container.querySelector('output')?.textContent,
    /** The button with this name or text, wherever on the page it is. */
    button(name: string): HTMLButtonElement {
      const buttons = [...document.querySelectorAll('button')];
      const found = buttons.find(
        (button) => button.getAttribute('aria-label') === name || button.textContent?.trim() === name,
      );
      if (!found) throw new Error(`No button "${name}" among ${buttons.map((button) => button.textContent)}`);
      return found;
    },
    click: (target: HTMLElement) => act(async () => target.click()),
    /** Puts a text into a field, as the browser reports what a user typed. */
    type: (field: HTMLInputElement | HTMLTextAreaElement, text: string) =>
      act(async () => {
        field.focus();
        // React compares with what it has set itself, so its own setter must not see this.
        Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')?.set?.call(field, text);
        field.dispatchEvent(new Event('input', { bubbles: true }));
      }),
    async close() {
      await act(async () => root.unmount());
      container.remove();
    },
  };
}

function Place() {
  const { pathname, search } = useLocation();
  return <output hidden>{pathname + search}</output>;
}
