// @vitest-environment happy-dom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Persona } from '../../common/personas';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { renderForTest } from '../renderForTest';
import { useProjectStore } from '../stores';
import { useEscape } from '../widgets';
import { AccountPanel, MemoryPanel } from '.';
import { PersonaPanel } from './personas/PersonaPanel';

// The tests find buttons and inputs by their English texts.
beforeEach(() => setUiLanguage('en'));

/**
 * Dispatches the event on the form directly, without a submit button. It must bubble to reach
 * React's listener at the root, and the async `act` lets the updates that follow settle before the
 * test goes on.
 */
const submit = (form: HTMLFormElement) =>
  act(async () => form.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true })));

// Follows one edit from the card through the editor to a refused update, then looks at what was
// sent.
test('a refused persona stays in the editor with the reason, and a cleared field is sent without a value', async () => {
  const persona: Persona = {
    name: 'Anna',
    personality: { tone: 'custom', customTone: 'dry', traits: [], greeting: 'Hello' },
    platformTemplates: [{ platform: 'douyin', label: '', contentStyle: '', promptPrefix: 'kept' }],
  };
  // `as const` keeps the tone a literal but makes `traits` read-only, which is why the list below
  // gives its own `traits`.
  const summary = { id: 'a', name: 'Anna', description: '', tone: 'custom', traits: [] } as const;
  const bridge = installTestBridge({
    'settings:get': { success: false, error: 'none' },
    'persona:list': [{ ...summary, traits: [], isDefault: false, version: '1', updatedAt: 0 }],
    'persona:get': persona,
    'persona:update': () => {
      // Stands for the refusal; its message is the text expected in the editor.
      throw new Error('The name is taken');
    },
  });
  const page = await renderForTest(<PersonaPanel />);
  // The card fetches the whole persona, and the editor opens on the personality tab, where the
  // greeting is.
  await page.click(page.button('Anna'));
  await page.type(document.querySelector<HTMLInputElement>('[placeholder="Greeting"]')!, '');
  await submit(document.querySelector('form')!);
  // Looks inside the editor, since the panel has a notice of its own that would not prove the
  // editor is still open.
  expect(document.querySelector('.persona-editor [role="alert"]')?.textContent).toBe('The name is taken');
  // The update is the last request because a refused one never gets to reading the list again.
  const sent = bridge.asked.at(-1)?.[1] as Persona;
  // `toEqual` ignores keys whose value is undefined, so this passes with or without a `greeting`
  // key; the next line tells the two apart.
  expect(sent.personality).toEqual({ tone: 'custom', customTone: 'dry', traits: [] });
  expect('greeting' in sent.personality).toBe(true);
  // `promptPrefix` has no input in the editor, so this shows that unknown-to-the-form fields
  // survive the round trip.
  expect(sent.platformTemplates).toEqual(persona.platformTemplates);
  await page.close();
});

test('a new persona is made once, with the trait typed last, also when the list cannot be read again', async () => {
  // Swallows the one error that the store logs when it fails to read the list again.
  vi.spyOn(console, 'error').mockReturnValueOnce();
  const bridge = installTestBridge({
    'settings:get': { success: false, error: 'none' },
    'persona:list': [],
    'persona:create': { id: 'a' } as never,
  });
  const page = await renderForTest(<PersonaPanel />);
  await page.click(page.button('+ New Persona'));
  await page.type(document.querySelector<HTMLInputElement>('[placeholder="Name"]')!, 'Anna');
  // Typed but never confirmed with Enter or the button. Saving adds it through `withTypedTags`,
  // which also trims " calm " to "calm".
  await page.type(document.querySelector<HTMLInputElement>('[placeholder^="Add trait"]')!, ' calm ');
  // Changed only now, as the panel has already read its list; from here on, the reload after
  // creating fails.
  bridge.answer({ 'persona:list': undefined });
  await submit(document.querySelector('form')!);
  const [, sent] = bridge.asked.find(([channel]) => channel === 'persona:create')!;
  expect((sent as Persona).personality.traits).toEqual(['calm']);
  // The editor closes although the reload failed: the persona exists, and an open form would
  // invite saving it twice.
  expect(document.querySelector('.persona-editor')).toBeNull();
  await page.close();
});

test('a password is changed only when the answer says so', async () => {
  installTestBridge({ 'account:changePassword': { success: false, error: '' } });
  useProjectStore.setState({ accountLoggedIn: true, accountUser: { id: 'a', email: 'a@b.test' } });
  const page = await renderForTest(<AccountPanel />);
  await page.click(page.button('Change Password'));
  // Each input of the dialog gets the same text, so the inputs can't disagree with each other.
  for (const field of document.querySelectorAll<HTMLInputElement>('[role="dialog"] input')) {
    await page.type(field, 'secret');
  }
  await submit(document.querySelector<HTMLFormElement>('[role="dialog"] form')!);
  // The answer brings no reason of its own, so the general text has to appear, and the dialog has
  // to be still open to show it.
  expect(document.querySelector('[role="dialog"]')?.textContent).toContain('Failed to change password');
  await page.close();
});

test('usage that cannot be read says why in both of its cards, and can be asked for again', async () => {
  installTestBridge({ 'settings:getNewApiAccountUsage': { success: false, error: 'The gateway is closed' } });
  useProjectStore.setState({ accountLoggedIn: true, accountUser: { id: 'a', email: 'a@b.test' } });
  const page = await renderForTest(<AccountPanel />);
  const cards = [...document.querySelectorAll('.settings-card')].slice(0, 2);
  // `textContent` joins the reason and the label of the button without a space, hence
  // "closedRetry".
  expect(cards.map((card) => card.textContent)).toEqual(Array(2).fill('The gateway is closedRetry'));
  await page.close();
});

test('a sign-out does not wait for a service that is silent', async () => {
  // A promise that never settles: if the sign-out waited for it, the password input checked below
  // would not appear.
  installTestBridge({ 'account:supabaseLogout': () => new Promise(() => {}) });
  useProjectStore.setState({ accountLoggedIn: true, accountUser: { id: 'a', email: 'a@b.test' } });
  const page = await renderForTest(<AccountPanel />);
  await page.click(page.button('Logout'));
  expect(document.querySelector('input[type="password"]')).not.toBeNull();
  await page.close();
});

/**
 * Shared by the whole module and never reset, so its call count holds only as long as a single
 * test uses it.
 */
const leavePage = vi.fn();
/**
 * Puts an Escape handler around the panel, as a page would, to see which of the two gets the key.
 */
function PageOfPersonas() {
  useEscape(leavePage);
  return <PersonaPanel />;
}

test('Escape asks before a typed persona goes, and leaves the page only after the editor', async () => {
  installTestBridge({ 'settings:get': { success: false, error: 'none' }, 'persona:list': [] });
  const page = await renderForTest(<PageOfPersonas />);
  // Dispatched on the focused element, so the key takes the same way up as a real one, and moves
  // with the focus into the question and back.
  const pressEscape = () =>
    act(async () =>
      document.activeElement!.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }),
      ),
    );
  // A function, because the input has to be looked up again after the editor has closed or
  // rendered anew.
  const name = () => document.querySelector<HTMLInputElement>('[placeholder="Name"]');
  await page.click(page.button('+ New Persona'));
  await page.type(name()!, 'Anna');
  await pressEscape();
  // The question itself is left first.
  await pressEscape();
  // The first Escape raised the question and the second dismissed it, so the typed name must still
  // be there.
  expect(name()?.value).toBe('Anna');
  await pressEscape();
  await page.click(page.button('Discard'));
  // Discarding closes the editor only; the page's own handler has not run yet.
  expect([name(), leavePage.mock.calls.length]).toEqual([null, 0]);
  await pressEscape();
  expect(leavePage).toHaveBeenCalledOnce();
  await page.close();
});

// Each row gives a name for the title, the button that leaves, the answer to the question, and the
// names of the personas created by then.
test.each([
  ['the arrow', 'Back', 'Discard', []],
  ['another tab', 'Data Storage', 'Discard', []],
  ['another tab after saving', 'Data Storage', 'Save & Close', ['Anna']],
])(
  '%s leaves the memory page, or its tab, once a typed persona is answered for',
  async (_, way, answer, kept) => {
    // Set for each row, since leaving by another tab changes this shared store for the rows that
    // follow.
    useProjectStore.setState({ memoryActiveTab: 'persona' });
    const bridge = installTestBridge({
      'settings:get': { success: false, error: 'none' },
      'persona:list': [],
      'persona:create': { id: 'a' } as never,
    });
    const page = await renderForTest(<MemoryPanel />, '/memory');
    // The arrow changes the path and a tab changes the store, so either one counts as having left.
    const isLeft = () => page.path() === '/' || useProjectStore.getState().memoryActiveTab !== 'persona';
    await page.click(page.button('+ New Persona'));
    await page.type(document.querySelector<HTMLInputElement>('[placeholder="Name"]')!, 'Anna');
    await page.click(page.button(way));
    // The click alone must not leave: the typed name waits for an answer first.
    expect(isLeft()).toBe(false);
    await page.click(page.button(answer));
    expect(isLeft()).toBe(true);
    const created = bridge.asked.filter(([channel]) => channel === 'persona:create');
    // Comparing the whole list shows both that discarding creates nothing and that saving creates
    // exactly one persona.
    expect(created.map(([, persona]) => (persona as Persona).name)).toEqual(kept);
    await page.close();
  },
);
