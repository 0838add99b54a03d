// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { isUnsaved, type TextDocument, withChosenText, withFileText } from './TextDocument';
import type { TextSource } from './TextSource';

const document: TextDocument = {
  content: 'old',
  savedContent: 'old',
  exists: true,
  isLoading: false,
  isSaving: false,
};
const typed: TextDocument = { ...document, content: 'typed' };

test.each<[string, TextDocument, string | undefined, Partial<TextDocument>]>([
  ['a clean text follows its file', document, 'new', { content: 'new', savedContent: 'new' }],
  ['a clean text goes with its file', document, undefined, { content: '', exists: false }],
  ['typing stays while the file stays', typed, 'old\n', { content: 'typed', savedContent: 'old' }],
  ['typing and file agree', typed, 'typed', { content: 'typed', savedContent: 'typed' }],
  ['both texts stay', typed, 'new', { content: 'typed', savedContent: 'old', otherContent: 'new' }],
  ['typing outlives its file', typed, undefined, { content: 'typed', savedContent: '', exists: false }],
])('%s', (_, before, found, after) => {
  expect(withFileText(before, found)).toMatchObject(after);
  expect(withFileText(before, found).otherContent).toBe(after.otherContent);
});

test('the user chooses between two texts', () => {
  const both = withFileText(typed, 'new');
  expect(withChosenText(both, 'file')).toMatchObject({ content: 'new', savedContent: 'new' });
  const kept = withChosenText(both, 'typed');
  expect([kept.content, isUnsaved(kept), kept.otherContent]).toEqual(['typed', true, undefined]);
});

/** A file in memory whose next reading can be held back. */
function createFile(text: string | undefined) {
  const file = {
    text,
    hold: undefined as Promise<void> | undefined,
    source: {
      key: `p1//${Math.random()}`,
      async read() {
        const { text: found, hold } = file;
        await hold;
        return found;
      },
      async write(content) {
        file.text = content;
        return undefined;
      },
    } satisfies TextSource as TextSource,
  };
  return file;
}

/** The store as a window has it that opens now. */
async function openWindow() {
  vi.resetModules();
  const { useTextDocuments } = await import('./useTextDocuments');
  const { getState } = useTextDocuments;
  return { ...getState(), textOf: ({ key }: TextSource) => getState().documents[key] };
}

beforeEach(() => localStorage.clear());
afterEach(() => vi.restoreAllMocks());

test('unsaved text is there again in the next window, and saving forgets it', async () => {
  const { source } = createFile('old');
  let window = await openWindow();
  await window.read(source);
  window.type(source, 'typed');
  window.leave(source);
  dispatchEvent(new Event('pagehide'));

  window = await openWindow();
  await window.read(source);
  expect(window.textOf(source)).toMatchObject({ content: 'typed', savedContent: 'old' });
  expect(await window.save(source)).toBe(true);
  dispatchEvent(new Event('pagehide'));
  expect(Object.keys(localStorage).filter((key) => key.includes(source.key))).toEqual([]);
});

test('a save never replaces what others wrote meanwhile', async () => {
  const file = createFile('old');
  const { source } = file;
  const window = await openWindow();
  await window.read(source);
  window.type(source, 'typed');
  file.text = 'theirs';
  expect(await window.save(source)).toBe(false);
  expect([file.text, window.textOf(source)?.otherContent]).toEqual(['theirs', 'theirs']);
  window.choose(source, 'typed');
  expect(await window.save(source)).toBe(true);
  expect(file.text).toBe('typed');
});

test('a text read before a save does not come back after it', async () => {
  const file = createFile('old');
  const { source } = file;
  const window = await openWindow();
  await window.read(source);
  window.type(source, 'typed');
  let letGo = () => {};
  file.hold = new Promise((resolve) => {
    letGo = resolve;
  });
  const late = window.read(source);
  file.hold = undefined;
  await window.save(source);
  letGo();
  await late;
  expect(window.textOf(source)).toMatchObject({ content: 'typed', savedContent: 'typed' });
});

test('a failed save keeps the text and says why; typing during a save stays unsaved', async () => {
  const file = createFile(undefined);
  const { source } = file;
  const window = await openWindow();
  await window.read(source);
  window.type(source, 'a');
  const { write } = source;
  source.write = async () => {
    throw new Error('disk full');
  };
  expect(await window.save(source)).toBe(false);
  expect(window.textOf(source)).toMatchObject({ content: 'a', savedContent: '', error: 'disk full' });

  source.write = (text) => {
    window.type(source, 'ab');
    return write(text);
  };
  await window.save(source);
  expect(window.textOf(source)).toMatchObject({ content: 'ab', savedContent: 'a', isSaving: false });
});
