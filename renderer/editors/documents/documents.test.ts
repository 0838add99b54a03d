// @vitest-environment happy-dom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import { installTestBridge } from '../../installTestBridge';
import { createTextView } from './createTextView';
import { isUnsaved, type TextDocument, withChosenText, withFileText, withoutTyping } from './TextDocument';
import type { TextSource } from './TextSource';
// What it needs is read here: on a busy machine that takes longer than a test may.
import './useTextDocuments';

/**
 * Content and savedContent are equal, so isUnsaved is false and withFileText takes the file's text
 * as it comes. The name hides the global one in this module, so the page is reached through
 * `window.document` further down.
 */
const document: TextDocument = {
  content: 'old',
  savedContent: 'old',
  exists: true,
  isLoading: false,
  isSaving: false,
};
const typed: TextDocument = { ...document, content: 'typed' };

// Each row gives a title, the state before, the text found and the fields expected. In the third
// row 'old\n' equals 'old' once trimmed, so savedContent stays 'old'. No merge is passed, so the
// fifth row ends with both texts.
test.each<[string, TextDocument, string | undefined, Partial<TextDocument>]>([
  ['a clean text follows its file', document, 'new', { content: 'new', savedContent: 'new' }],
  ['a clean text goes with its file', document, undefined, { content: '', exists: false }],
  ['typing stays while the file stays', typed, 'old\n', { content: 'typed', savedContent: 'old' }],
  ['typing and file agree', typed, 'typed', { content: 'typed', savedContent: 'typed' }],
  ['both texts stay', typed, 'new', { content: 'typed', savedContent: 'old', otherContent: 'new' }],
  ['typing outlives its file', typed, undefined, { content: 'typed', savedContent: '', exists: false }],
])('%s', (_, before, found, after) => {
  expect(withFileText(before, found)).toMatchObject(after);
  // toMatchObject passes over fields that a row leaves out, so an otherContent that should be
  // absent needs a check of its own.
  expect(withFileText(before, found).otherContent).toBe(after.otherContent);
});

test('the user chooses between two texts', () => {
  const both = withFileText(typed, 'new');
  expect(withChosenText(both, 'file')).toMatchObject({ content: 'new', savedContent: 'new' });
  const kept = withChosenText(both, 'typed');
  // Choosing the typed text moves savedContent from 'old' to 'new'. 'typed' still differs from it,
  // so it stays unsaved and can be saved over the file.
  expect([kept.content, isUnsaved(kept), kept.otherContent]).toEqual(['typed', true, undefined]);
  // otherContent goes before savedContent here: the result is 'new', what the file holds now, and
  // not 'old'.
  expect(withoutTyping(both)).toMatchObject({ content: 'new', savedContent: 'new' });
});

/** A file in memory whose readings can be held back. */
class File implements TextSource {
  /**
   * Drafts are stored under the key, and localStorage is not emptied between tests, so a random
   * key keeps them apart. draftFile splits at runs of slashes, which makes "p1" the project.
   */
  readonly key = `p1//${Math.random()}`;
  hold: Promise<void> | undefined;

  constructor(public text: string | undefined) {}

  async read() {
    // Both are taken before the wait: a held reading answers with the text from when it began,
    // even if a write has replaced it since.
    const { text, hold } = this;
    await hold;
    return text;
  }
  async write(content: string): Promise<string | undefined> {
    this.text = content;
    return undefined;
  }
}

/** What the windows keep of unsaved texts. */
let drafts: Map<string, string>;

/** The store as a window has it that opens now. */
async function openWindow() {
  // The next import runs the modules anew, with empty maps in keptDrafts. Only the bridge's files
  // and localStorage carry over, as between two real windows.
  vi.resetModules();
  const { useTextDocuments } = await import('./useTextDocuments');
  const { getState } = useTextDocuments;
  // The state is asked for at each call, because the spread copy keeps the documents as they were
  // at opening.
  return { ...getState(), textOf: ({ key }: TextSource) => getState().documents[key] };
}

beforeEach(() => {
  drafts = new Map();
  // The map stands for the disk, by path. File keeps its own text in memory, so whatever is in the
  // map is a draft, and its size counts draft files.
  installTestBridge({
    'file:exists': ({ path }) => ipcOk({ exists: drafts.has(path) }),
    'file:readFile': ({ path }) => ipcOk({ path, content: drafts.get(path)! }),
    'file:save': ({ path, content = '' }) => {
      drafts.set(path, content);
      return ipcOk({ path });
    },
    'file:delete': ({ path }) => {
      drafts.delete(path);
      return ipcOk({ deleted: true });
    },
  });
});
afterEach(() => vi.restoreAllMocks());

test('unsaved text is there again in the next window, and saving forgets it', async () => {
  const file = new File('old');
  let window = await openWindow();
  await window.read(file);
  window.type(file, 'typed');
  window.leave(file);
  // The page's end writes waiting drafts at once, without the 200 ms delay.
  dispatchEvent(new Event('pagehide'));
  await vi.waitFor(() => expect(drafts.size).toBe(1));

  window = await openWindow();
  await window.read(file);
  expect(window.textOf(file)).toMatchObject({ content: 'typed', savedContent: 'old' });
  expect(await window.save(file)).toBe(true);
  dispatchEvent(new Event('pagehide'));
  await vi.waitFor(() => expect([...drafts.keys()]).toEqual([]));
});

test('of a long text only what was typed since goes to the disk, and all of it comes back', async () => {
  const long = '雾'.repeat(50_000);
  const file = new File(long);
  let window = await openWindow();
  await window.read(file);
  window.type(file, `${long}A`);
  // The whole draft must be on the disk first. Typing before that would be folded into it, and no
  // change would be written.
  await vi.waitFor(() => expect(drafts.size).toBe(1));
  // Against the whole draft, each of these differs by more than 20,000 characters and would be
  // written whole. They come in one go, so only the last text is still waiting when the delay
  // ends.
  for (const typed of ['AB', 'BA', 'ABC']) window.type(file, `${long}${typed}${long}`);
  window.type(file, `${long}ABC`);
  await vi.waitFor(() => expect(drafts.size).toBe(2));
  // The map keeps the order of first writing, so the second value is the change: start 50001, end
  // 50001, text 'BC', and the stamp of the whole.
  expect([...drafts.values()][1]?.length).toBeLessThan(200);
  window = await openWindow();
  await window.read(file);
  expect(window.textOf(file)).toMatchObject({ content: `${long}ABC`, savedContent: long });
  window.discard(file);
  await vi.waitFor(() => expect(drafts.size).toBe(0));
});

test('unsaved text outlives its window while the disk of its project is full or away', async () => {
  const file = new File('old');
  let window = await openWindow();
  await window.read(file);
  window.type(file, 'typed');
  await vi.waitFor(() => expect(drafts.size).toBe(1));
  const bridge = installTestBridge({
    'file:save': ipcFail('no space left on device'),
    'file:exists': ipcFail('no such folder'),
  });
  window.type(file, 'typed on');
  // Once this save has failed, writeDraft puts the text in localStorage instead.
  await vi.waitFor(() => expect(bridge.asked.map(([channel]) => channel)).toContain('file:save'));

  window = await openWindow();
  // The map still holds the older draft 'typed'; readDraft looks in localStorage first, so 'typed
  // on' wins.
  await window.read(file);
  expect(window.textOf(file)).toMatchObject({ content: 'typed on', savedContent: 'old' });
  expect(JSON.stringify(localStorage)).toContain('typed on');
  expect(await window.save(file)).toBe(true);
  await vi.waitFor(() => expect(JSON.stringify(localStorage)).not.toContain('typed on'));
});

test('unsaved text is found again though its disk was away when the window opened', async () => {
  const file = new File('old');
  let window = await openWindow();
  await window.read(file);
  window.type(file, 'typed');
  await vi.waitFor(() => expect(drafts.size).toBe(1));

  const readDraft = appBridge.file.readFile;
  appBridge.file.readFile = async () => ipcFail('i/o error');
  // Only the first reading fails. The draft cannot be read either, and readDraft answers that with
  // nothing, just as if there were none.
  vi.spyOn(file, 'read').mockRejectedValueOnce(new Error('i/o error'));
  window = await openWindow();
  await window.read(file);
  expect(window.textOf(file)?.readError).toBe('i/o error');
  // This was a plain assignment and not a spy, so it is put back by hand before the second reading
  // looks for the draft.
  appBridge.file.readFile = readDraft;
  await window.read(file);
  expect(window.textOf(file)).toMatchObject({ content: 'typed', savedContent: 'old' });
  window.discard(file);
  await vi.waitFor(() => expect(drafts.size).toBe(0));
});

test('discarded text does not come back though its disk was away when it was to be forgotten', async () => {
  const file = new File('old');
  let window = await openWindow();
  await window.read(file);
  window.type(file, 'typed');
  await vi.waitFor(() => expect(drafts.size).toBe(1));
  // A failed deletion makes forgetDraft store 'null' in localStorage. The draft file stays, but
  // the next window reads that mark first and takes it for no draft.
  const forget = vi.spyOn(appBridge.file, 'delete').mockResolvedValue(ipcFail('i/o error'));
  window.discard(file);
  await vi.waitFor(() => expect(forget).toHaveBeenCalled());

  window = await openWindow();
  await window.read(file);
  expect(window.textOf(file)).toMatchObject({ content: 'old', savedContent: 'old' });
});

test('a save never replaces what others wrote meanwhile', async () => {
  const file = new File('old');
  const window = await openWindow();
  await window.read(file);
  window.type(file, 'typed');
  // Set directly on the file, so the store learns of it only when it saves.
  file.text = 'theirs';
  expect(await window.save(file)).toBe(false);
  expect([file.text, window.textOf(file)?.otherContent]).toEqual(['theirs', 'theirs']);
  // Now 'theirs' counts as the saved text, so the next save finds the file as expected and may
  // replace it.
  window.choose(file, 'typed');
  expect(await window.save(file)).toBe(true);
  expect(file.text).toBe('typed');
});

test('a text read before a save does not come back after it', async () => {
  const file = new File('old');
  const window = await openWindow();
  await window.read(file);
  window.type(file, 'new');
  await window.save(file);
  window.type(file, 'typed');
  let letGo = () => {};
  file.hold = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  // This reading has already taken 'new' and its own hold; clearing the field below frees later
  // readings, not this one.
  const late = window.read(file);
  file.hold = undefined;
  await window.save(file);
  // Not even while the file is read once more.
  file.hold = new Promise(() => {});
  void window.read(file);
  // The late answer is 'new' while the document is clean with 'typed'. Taken as the file's text,
  // it would replace what was just saved.
  letGo();
  await late;
  expect(window.textOf(file)).toMatchObject({ content: 'typed', savedContent: 'typed' });
});

test('discarded text does not come back before the disk has heard of it', async () => {
  const file = new File('old');
  const window = await openWindow();
  await window.read(file);
  window.type(file, 'typed');
  await vi.waitFor(() => expect(drafts.size).toBe(1));
  window.discard(file);
  window.leave(file);
  // The deletion still waits out its delay, so the draft is on the disk. readDraft finds the key
  // among the waiting changes, with no text, and does not look further.
  await window.read(file);
  expect(window.textOf(file)).toMatchObject({ content: 'old' });
  await vi.waitFor(() => expect(drafts.size).toBe(0));
});

test('a failed save keeps the text and says why; typing during a save is for the next one', async () => {
  const file = new File(undefined);
  const window = await openWindow();
  await window.read(file);
  window.type(file, 'a');
  vi.spyOn(file, 'write').mockRejectedValueOnce(new Error('disk full'));
  expect(await window.save(file)).toBe(false);
  expect(window.textOf(file)).toMatchObject({ content: 'a', savedContent: '', saveError: 'disk full' });

  vi.spyOn(file, 'write').mockImplementationOnce(async () => {
    window.type(file, 'ab');
    return undefined;
  });
  // Both saves are asked for before either ends; the second has to take up what is typed during
  // the first.
  const [first, second] = [window.save(file), window.save(file)];
  await first;
  expect(window.textOf(file)).toMatchObject({ content: 'ab', savedContent: 'a' });
  expect([await second, file.text]).toEqual([true, 'ab']);
});

test('a plain text keeps its line ends, and its page hears of typing in time', () => {
  const heard: string[] = [];
  const text = `one\r\n${'-'.repeat(10_000)}\r\ntwo`;
  const parent = window.document.body;
  const editor = createTextView({ parent, text, extensions: [], onChange: (text) => heard.push(text) });
  const type = (letter: string) => editor.view.dispatch(editor.view.state.replaceSelection(letter));
  editor.view.dispatch({ selection: { anchor: 3 } });
  for (const letter of '!?') type(letter);
  expect(heard).toEqual([]);
  // getText ends the wait for a pause, so both letters reach onChange as one text, with "\r\n"
  // restored.
  expect(editor.getText()).toBe(text.replace('one', 'one!?'));

  // Others write: the caret stays in its place, and nothing is reported.
  editor.setText(`zero, ${text.replace('one', 'one!?')}`);
  // The caret has moved from 5 to 11 with the six characters put in front. The new line takes the
  // "\r\n" of its neighbours, although the editor itself holds "\n".
  type('\n');
  // No pause has passed since the last key, so destroy has to let it be heard before the view
  // goes.
  editor.destroy();
  const last = `zero, ${text.replace('one', 'one!?\r\n')}`;
  // Two entries in all: setText marks its change as remote, and the listener passes over it.
  expect(heard).toEqual([text.replace('one', 'one!?'), last]);
});
