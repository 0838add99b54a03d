// @vitest-environment happy-dom
import { act } from 'react';
import { Route, Routes } from 'react-router';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcFail, ipcOk } from '../../../bridge';
import type { ProjectAsset } from '../../../common/assets';
import type { ProjectRecord } from '../../../common/project';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useMediaTaskStore, useProjectStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { AssetLibrary } from './AssetLibrary';

/**
 * Builds a file from its path within the project: 'assets/images/a.png' gets the name 'a.png' and
 * the path '/films/p/assets/images/a.png'.
 */
const asset = (path: string, type: ProjectAsset['type'], createdAt = '2026-01-01'): ProjectAsset => ({
  name: path.split('/').at(-1)!,
  path: `/films/p/${path}`,
  type,
  size: 1,
  createdAt,
});

/**
 * What the project holds. The bridge reads this variable at each call, so a test can assign it
 * anew and the next listing gives the new files.
 */
let files: ProjectAsset[];
let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;
/**
 * What was sent over one channel, in the order it was sent.
 */
const asked = (channel: string) => bridge.asked.filter(([name]) => name === channel).map(([, ask]) => ask);
/**
 * Both addresses are routed to the library, because it reads the file to open from the fileName in
 * the path.
 */
const open = async (path = '/project/p/assets') => {
  shown = await renderForTest(
    <Routes>
      {['/project/:projectId/assets', '/project/:projectId/assets/:fileName'].map((route) => (
        <Route key={route} path={route} element={<AssetLibrary />} />
      ))}
    </Routes>,
    path,
  );
};
/**
 * The last dialog in the whole document, or undefined when none is open.
 */
const dialog = () => [...document.querySelectorAll('[role="dialog"]')].at(-1);

// The stores live outside the page and outlast a test, so tasks and the open project are set
// afresh here.
beforeEach(() => {
  setUiLanguage('en');
  // Rows out of sight are not drawn, and a test has no layout.
  vi.spyOn(HTMLElement.prototype, 'clientHeight', 'get').mockReturnValue(800);
  files = [];
  // By default an upload succeeds unless the name ends in .txt, and a file exists when the path
  // asked for is the end of a listed one.
  bridge = installTestBridge({
    'asset:list': () => ipcOk(files),
    'asset:upload': ({ fileName }) =>
      fileName.endsWith('.txt') ? ipcFail(`Unsupported asset type: ${fileName}`) : ipcOk(files[0]!),
    'file:exists': ({ path }) => ipcOk({ exists: files.some((file) => file.path.endsWith(path)) }),
  });
  useMediaTaskStore.setState({ tasks: [] });
  // The id must be the one in the address '/project/p/assets', or the library shows that no
  // project is open.
  useProjectStore.setState({ activeProject: { id: 'p', topic: 'Sea' } as ProjectRecord });
});
// Some tests have closed the page themselves by then; unmounting a root a second time does
// nothing.
afterEach(() => shown.close());

test('a film that is made again plays anew', async () => {
  // Puts the film at the same path each time, with the id as its createdAt, and adds a finished
  // task. Nothing else tells the page of the change, so it has to list the files again because of
  // that task.
  const make = async (id: string) => {
    files = [asset('assets/videos/shot.mp4', 'video', id)];
    const { tasks } = useMediaTaskStore.getState();
    const done = { id, projectId: 'p', status: 'completed' } as MediaTaskItem;
    await act(async () => useMediaTaskStore.setState({ tasks: [...tasks, done] }));
  };
  // Closes the dialog again, so that the next call starts from the grid.
  const addressOfFilm = async () => {
    await shown.click(shown.container.querySelector<HTMLElement>('.asset-card__choose')!);
    const address = dialog()?.querySelector('video')?.src;
    await shown.click(shown.button('Close'));
    return address;
  };
  await open();
  expect(shown.container.textContent).toContain('No assets yet');
  await make('first');
  const first = await addressOfFilm();
  expect(first).toContain('shot.mp4');
  // The two films differ in createdAt alone, so the address must depend on it for the player not
  // to keep the old one.
  await make('second');
  expect(await addressOfFilm()).not.toBe(first);
});

/**
 * The event has to bubble for React to hear it, and its types must contain 'Files', or the library
 * ignores the drop.
 */
const drop = async (...names: string[]) => {
  const event = new Event('drop', { bubbles: true });
  const dropped = names.map((name) => new File(['x'], name));
  Object.assign(event, { dataTransfer: { types: ['Files'], files: dropped } });
  await act(async () => shown.container.querySelector('section')!.dispatchEvent(event));
};

test('an upload that fails after the page was left is told of all the same', async () => {
  // Replaced by the real one when the upload is asked for, so the drop must come before the call.
  let fail = () => {};
  bridge.answer({
    'asset:upload': () =>
      new Promise((resolve) => {
        fail = () => resolve(ipcFail('Disk full'));
      }),
  });
  await open();
  await drop('a.mov');
  await shown.close();
  await act(async () => fail());
  // The array must match in length too: exactly one toast, which names the file since the page is
  // no longer there.
  expect(useToastStore.getState().toasts).toMatchObject([{ message: 'a.mov: Disk full' }]);
});

test('a file of a known name is uploaded only when the user wants it, the others anyway', async () => {
  files = [asset('assets/images/a.png', 'image')];
  await open();
  const uploaded = () => asked('asset:upload').map((ask) => (ask as { fileName: string }).fileName);
  await drop('a.png', 'notes.txt', 'b.png');
  expect(dialog()?.textContent).toContain('"a.png" is already');
  // While the question is open nothing is sent, not even the files with new names.
  expect(uploaded()).toEqual([]);
  // Refusing drops a.png alone. That notes.txt is then rejected does not stop b.png, which comes
  // after it.
  await shown.click(shown.button('Keep the old'));
  expect(uploaded()).toEqual(['notes.txt', 'b.png']);
  expect(shown.container.querySelector('[role="alert"]')?.textContent).toContain('Unsupported asset type');
  // Blanks around a name are not kept: it would take the place of the file all the same.
  await drop(' a.png ');
  await shown.click(shown.button('Overwrite'));
  expect(uploaded()).toEqual(['notes.txt', 'b.png', 'a.png']);
});

test("a clip from another project is the user's own here; a medium of this one is replaced", async () => {
  files = [asset('assets/images/node-1.png', 'image')];
  await open();
  await drop('node-1.png', 'node-7.mp4');
  await shown.click(shown.button('Overwrite'));
  const uploaded = asked('asset:upload').map((ask) => (ask as { fileName: string }).fileName);
  // No file here is called node-7.mp4, so it is not asked about but gets the prefix "own-".
  // node-1.png is a file of this project and keeps its name once the user agrees.
  expect(uploaded).toEqual(['node-1.png', 'own-node-7.mp4']);
});

test('of hundreds of known names a few are asked for, so that the question stays in sight', async () => {
  files = Array.from({ length: 300 }, (_, at) => asset(`assets/images/${at}.png`, 'image'));
  await open();
  await drop(...files.map(({ name }) => name));
  // Of the names 0.png to 299.png the first five are written out, up to 4.png, which leaves 295.
  expect(dialog()?.textContent).toContain('4.png, and 295 more" is already');
});

test('subtitles of a film and a sound with one name do not silently replace each other', async () => {
  files = [asset('assets/videos/talk.mp4', 'video'), asset('assets/audio/talk.wav', 'audio')];
  // Never answers, so the first run is still going when the second is asked for.
  bridge.answer({ 'asr:transcribe': () => new Promise(() => {}) });
  await open();
  await shown.click(shown.button('Extract subtitles from talk.mp4'));
  await shown.click(shown.button('Extract subtitles from talk.wav'));
  // No talk.srt is among the files: the question comes from the run under way, which is going to
  // write it.
  expect(dialog()?.textContent).toContain('"talk.srt" is already');
  expect(asked('asr:transcribe')).toHaveLength(1);
});

test('subtitles are made once at a time, and those corrected by hand stay unless the user says so', async () => {
  files = [asset('assets/voice.wav', 'audio'), asset('assets/documents/voice.srt', 'srt')];
  // Set once a transcription is asked for, and lets the test decide when that one fails.
  let finish = () => {};
  bridge.answer({
    'asr:transcribe': () =>
      new Promise((resolve) => {
        finish = () => resolve(ipcFail('No speech'));
      }),
  });
  await open();
  const extract = () => shown.button('Extract subtitles from voice.wav');
  await shown.click(extract());
  // A refusal is not remembered: the next click asks again.
  await shown.click(shown.button('Keep the old'));
  await shown.click(extract());
  expect(dialog()?.textContent).toContain('"voice.srt" is already');
  // Leaving with the question open must count as a refusal. Otherwise the file would stay marked
  // as running, and its button disabled, when the page comes back.
  await shown.close();
  await open();
  expect(extract().disabled, 'the page was left with the question open').toBe(false);
  expect(asked('asr:transcribe')).toEqual([]);
  await shown.click(extract());
  await shown.click(shown.button('Overwrite'));
  expect(extract().disabled).toBe(true);
  const outputSrtPath = '/films/p/assets/documents/voice.srt';
  // The new subtitles go to the path of the existing file and not beside it.
  expect(asked('asr:transcribe')).toMatchObject([{ outputSrtPath }]);
  // A failed run has to free the button as well, and its reason appears on the page.
  await act(async () => finish());
  expect(extract().disabled).toBe(false);
  const failure = () => shown.container.querySelector('[role="alert"]')?.textContent ?? '';
  expect(failure()).toContain('No speech');
  await shown.close();
  await open('/project/another/assets');
  expect(failure()).toBe('');
});

test('subtitles that want for the speech model lead to its settings', async () => {
  files = [asset('assets/voice.wav', 'audio')];
  // The transcription fails with a mere path as its reason; it takes the check of the engine to
  // learn that the model is missing, which brings up the button to the settings.
  bridge.answer({
    'asr:transcribe': ipcFail('/models/asr'),
    'asr:checkEngine': ipcOk({ ready: false, isMissing: true }),
  });
  await open();
  await shown.click(shown.button('Extract subtitles from voice.wav'));
  await shown.click(shown.button('Open settings'));
  expect(shown.path()).toBe('/settings');
});

test('the address of a file opens it over the library, one of a missing file says so there', async () => {
  files = [asset('assets/images/a.png', 'image')];
  bridge.answer({ 'asset:preview': () => ipcOk(files[0]!) });
  await open('/project/p/assets/a.png');
  expect(dialog()?.textContent).toContain('a.png');
  await shown.click(shown.button('Close'));
  // Closing also drops the file name from the address.
  expect(shown.path()).toBe('/project/p/assets');
  await shown.close();
  bridge.answer({ 'asset:preview': ipcFail('Asset not found: gone.png') });
  await open('/project/p/assets/gone.png');
  // A failed lookup leaves the address of the file too, while the reason and the other files stay
  // on the page.
  expect(shown.path()).toBe('/project/p/assets');
  expect(shown.container.querySelector('[role="alert"]')?.textContent).toContain('gone.png');
  expect(shown.container.querySelectorAll('.asset-card')).toHaveLength(1);
});
