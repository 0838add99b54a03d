// @vitest-environment happy-dom
import { act } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import type { VudeziBrief } from '../../../common/breakdown';
import { makeBrief } from '../../../common/breakdown/fixtures';
import { filterFilesByAccept } from '../../../common/createProject';
import type { ProjectRecord, ProjectType } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useProjectStore, useVudeziRunStore } from '../../stores';
import { useToastStore } from '../../widgets';
import { buildCreateProjectRequest } from './buildCreateProjectRequest';
import { CreateProjectWizard } from './CreateProjectWizard';
import { MediaPicker } from './controls/MediaPicker';
import { beginDraft, EMPTY_DRAFT, type ProjectDraft, withChanges, withProjectType } from './ProjectDraft';
import { readSourceMaterial } from './readSourceMaterial';
import { SeriesStep } from './steps/SeriesStep';
import { ViralReplicateVudeziStep } from './steps/viralReplicate/ViralReplicateVudeziStep';
import { submitCreateProject } from './submitCreateProject';
import { isStepComplete, resolveWizardStep, wizardStepCount } from './wizardSteps';

/**
 * Several tests start from this one draft, so a helper that changed it in place would carry values
 * from one test into the next.
 */
const drama = withProjectType(EMPTY_DRAFT, 'short-drama');
/**
 * Without a type the file has to be judged by its name, as the picker test needs for its HEIC
 * photo.
 */
const file = (name: string, content: BlobPart = 'x', type = '') => new File([content], name, { type });
/**
 * Holds nothing but the ratio, and the cast hides that. A test that renders a brief needs
 * makeBrief() instead.
 */
const briefOf = (aspectRatio: string) => ({ constraints: { aspectRatio } }) as VudeziBrief;

test('a type starts its episodes afresh, and keeps what was typed', () => {
  expect(drama).toMatchObject({ seriesMode: 'multi', episodeCount: 12, aspectRatio: '9:16' });
  const titled = withChanges(drama, { episodeTitles: ['A'], topic: 'Sea' });
  // Choosing the same type again is enough to drop the titles.
  expect(withProjectType(titled, 'short-drama')).toMatchObject({ episodeTitles: [], topic: 'Sea' });
  expect(withProjectType(titled, 'tvc')).toMatchObject({ seriesMode: 'single', aspectRatio: '9:16' });
});

// A short drama stays upright whatever the default: 1920x1080 gives a general project 16:9, but a
// short drama 9:16.
test.each([
  ['1080x1920', 'general', '9:16'],
  ['1080x1920', 'short-drama', '9:16'],
  ['1920x1080', 'general', '16:9'],
  ['1920x1080', 'short-drama', '9:16'],
] as const)(
  'with the default resolution %s a project of the type %s begins with %s',
  (resolution, type, ratio) => {
    expect(withProjectType(beginDraft(resolution), type).aspectRatio).toBe(ratio);
  },
);

test('a breakdown sets the ratio once, unless the user has chosen one for this video', () => {
  let draft = withProjectType(EMPTY_DRAFT, 'viral-replicate');
  draft = withChanges(draft, { vudeziBrief: briefOf('1:1') });
  expect(draft.aspectRatio).toBe('1:1');
  // The mark `ratioFrom: 'user'` is what holds the ratio: the next brief asks for 16:9 and 4:3
  // stays.
  draft = withChanges(draft, { aspectRatio: '4:3', ratioFrom: 'user' });
  draft = withChanges(draft, { vudeziBrief: briefOf('16:9') });
  expect(draft.aspectRatio).toBe('4:3');
  // Another video ends that hold, so the brief that follows may set 3:4.
  draft = withChanges(draft, { videoPath: '/other.mp4', vudeziBrief: undefined });
  expect(withChanges(draft, { vudeziBrief: briefOf('3:4') }).aspectRatio).toBe('3:4');
});

// The flag matters to viral-replicate, which gains brief-confirm as its fifth step; info-feed has
// four steps even with the flag set.
test.each<[ProjectType, boolean, string[]]>([
  ['info-feed', true, ['type', 'series', 'details', 'media']],
  ['viral-replicate', false, ['type', 'series', 'viral-replicate-vudezi', 'viral-replicate-details']],
  [
    'viral-replicate',
    true,
    ['type', 'series', 'viral-replicate-vudezi', 'viral-replicate-details', 'brief-confirm'],
  ],
])('the steps of %s, with a brief to confirm: %s', (type, confirmsBrief, steps) => {
  const count = wizardStepCount(type, confirmsBrief);
  // Steps count from 1, so index 0 asks for step 1. Count and resolver must agree, or the list
  // would lack a step or hold one too many.
  const found = Array.from({ length: count }, (_, at) => resolveWizardStep(at + 1, type, confirmsBrief));
  expect(found).toEqual(steps);
});

/**
 * Completes the tvc-required step; the rows below spoil one field at a time. `as const` keeps the
 * literal values, which the draft's types ask for.
 */
const advertisement = {
  topic: 'a',
  description: 'b',
  tvcGoal: 'product-launch',
  tvcDuration: '15s',
  tvcTone: 'playful',
} as const;

// 24 episodes are the most that pass, and a single video passes even with a count of 0. Blanks do
// not count as text, and choosing 'custom' is not enough by itself. Source material is optional,
// but a file with a problem holds the step back.
test.each<[Parameters<typeof isStepComplete>[0], Partial<ProjectDraft>, boolean]>([
  ['series', { seriesMode: 'multi', episodeCount: 24 }, true],
  ['series', { seriesMode: 'multi', episodeCount: 25 }, false],
  ['series', { seriesMode: 'single', episodeCount: 0 }, true],
  ['details', { topic: ' ' }, false],
  ['tvc-required', advertisement, true],
  ['tvc-required', { ...advertisement, description: ' ' }, false],
  ['tvc-required', { ...advertisement, tvcTone: 'custom' }, false],
  ['short-drama-details', { topic: 'a', logline: 'b' }, true],
  ['short-drama-details', { topic: 'a', logline: 'b', genrePlaybookId: 'custom' }, false],
  [
    'short-drama-details',
    { topic: 'a', logline: 'b', sourceMaterial: { fileName: 'a.txt', problem: 'empty' } },
    false,
  ],
])('step %s with %o is complete: %s', (step, changes, isComplete) => {
  expect(isStepComplete(step, { ...EMPTY_DRAFT, ...changes })).toBe(isComplete);
});

test('a request holds only what belongs to its type', () => {
  // Mixes in fields of an advertisement and a genre text that the chosen playbook does not use, so
  // the request has something to leave out.
  const draft = withChanges(drama, {
    ...advertisement,
    topic: ' Sea ',
    logline: ' L ',
    customGenre: 'unused',
    episodeCount: 3,
    // Typed while there were more episodes.
    episodeTitles: ['', ' Two ', '', 'Four'],
    sourceMaterial: { fileName: 'a.txt', kind: 'screenplay', content: 'T' },
  });
  // Topic and logline arrive trimmed, while titles stay as typed and are cut to three, which drops
  // 'Four'. The playbook, duration and platform were never set here: they come with the
  // short-drama type. toEqual treats a key that is undefined like one that is absent.
  expect(buildCreateProjectRequest(draft)).toEqual({
    topic: 'Sea',
    description: 'b',
    projectType: 'short-drama',
    aspectRatio: '9:16',
    shortDramaGenrePlaybookId: 'urban-romance',
    shortDramaLogline: 'L',
    shortDramaEpisodeDurationSec: 90,
    shortDramaPlatform: 'douyin',
    sourceMaterial: { fileName: 'a.txt', kind: 'screenplay', content: 'T' },
    seriesMode: 'multi',
    episodeCount: 3,
    episodeTitles: ['', ' Two ', ''],
    pipelineKind: 'video',
  });
});

// The limits are met from both sides. 50,000 emoji take 200,000 bytes, within the bound of
// 200,003; one more makes 200,004 and is refused by size, before reading. 50,001 letters take few
// bytes and are refused by the count of characters. A byte order mark is dropped from the content,
// and the name is checked before anything else.
test.each([
  [file('Novel.MD', '\uFEFF从前'), { content: '从前' }],
  [file('a.txt', '😀'.repeat(50_000)), { content: '😀'.repeat(50_000) }],
  [file('a.txt', '😀'.repeat(50_001)), { problem: 'tooLong' }],
  [file('a.txt', 'a'.repeat(50_001)), { problem: 'tooLong' }],
  [file('a.txt', new Uint8Array([0xb4, 0xd3, 0xc7, 0xb0])), { problem: 'invalidUtf8' }],
  [file('a.txt', ' \n'), { problem: 'empty' }],
  [file('a.docx'), { problem: 'invalidExtension' }],
])('source material %#', async (picked, result) => {
  expect(await readSourceMaterial(picked)).toEqual(result);
});

test('a picker takes pictures by their name too', () => {
  const files = [
    file('photo.HEIC'),
    file('clip.mp4', 'x', 'video/mp4'),
    file('notes.txt', 'x', 'text/plain'),
  ];
  // The accept list may have a blank after its comma, as the second case shows.
  const accepted = (accept: string) => filterFilesByAccept(files, accept).map(({ name }) => name);
  expect(accepted('image/*')).toEqual(['photo.HEIC']);
  expect(accepted('image/*, video/*')).toEqual(['photo.HEIC', 'clip.mp4']);
  expect(accepted('text/plain')).toEqual(['notes.txt']);
});

test('a typed million of episodes is shown, but does not fill the page', () => {
  const draft = withChanges(drama, { episodeCount: 99_999_999 });
  const page = document.createElement('div');
  // flushSync finishes the render before the next line looks for the fields.
  flushSync(() => createRoot(page).render(<SeriesStep draft={draft} change={() => {}} />));
  const fields = [...page.querySelectorAll('input')];
  expect(fields[0]?.value).toBe('99999999');
  // The number field and 100 titles, however high the count.
  expect(fields).toHaveLength(101);
});

test('once the project exists, nothing that fails makes the user create it again', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Creating succeeds, while the list and all uploads fail afterwards.
  const bridge = installTestBridge({
    'project:create': { success: true, data: { id: 'p', topic: 'Tea' } as ProjectRecord },
    'project:list': { success: false, error: 'busy' },
    'asset:upload': ({ fileName }) => ({ success: false, error: `no ${fileName}` }),
  });
  // productFiles belongs to another type, so its picture must be neither uploaded nor named in the
  // message.
  const draft = withChanges(withProjectType(EMPTY_DRAFT, 'tvc'), {
    topic: 'Tea',
    tvcLogoFile: file('L.PNG'),
    tvcStyleRefFiles: [file('a.heic'), file('b.heic')],
    productFiles: [file('picked for another type.png')],
  });
  await submitCreateProject(draft);
  // The project is opened although the list could not be loaded, so the user has no reason to
  // submit again.
  expect(useProjectStore.getState().activeProject?.id).toBe('p');
  expect(bridge.asked.filter(([channel]) => channel === 'project:create')).toHaveLength(1);
  // One message gathers the three failed uploads under their names in the project: logo first,
  // then the style references numbered from 1, with the extension in lower case. The failed list
  // adds no message.
  expect(useToastStore.getState().toasts.map(({ message }) => message)).toEqual([
    expect.stringContaining('品牌Logo.png, TVC风格参考1.heic, TVC风格参考2.heic'),
  ]);
});

// The advice to save as JPEG belongs to the HEIC photo; the lookahead makes sure that AVIF goes
// without it. For PNG, `\S*` rules out the message, whose list of kinds contains a blank.
test.each([
  ['IMG_1.HEIC', /项目不能使用：IMG_1.HEIC。可以使用：PNG, JPG.*另存为 JPEG/],
  ['bottle.avif', /项目不能使用：bottle.avif(?!.*另存为)/],
  ['bottle.png', /^照片\S*$/],
])('a picked photo that projects cannot use says so at once: %s', async (name, told) => {
  setUiLanguage('zh');
  const picker = { label: '照片', hint: '', accept: 'image/*', onChange: () => {} };
  const shown = await renderForTest(<MediaPicker {...picker} files={[file(name)]} />);
  expect(shown.container.textContent).toMatch(told);
  await shown.close();
});

// Each press goes to whatever holds the focus, so the test also depends on the wizard moving the
// focus along with its steps.
test('Enter leads on from a choice and from a line of text, but not from a longer one', async () => {
  setUiLanguage('en');
  installTestBridge({});
  const page = await renderForTest(<CreateProjectWizard onClose={() => {}} />);
  // The event has to bubble to reach a handler further up, and act lets React finish its updates
  // before the step is read.
  const press = (init: KeyboardEventInit = {}) =>
    act(async () =>
      document.activeElement!.dispatchEvent(
        new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true, ...init }),
      ),
    );
  const step = () => document.querySelector('.create-project-wizard__count')?.textContent;
  // The first press makes the choice.
  await press();
  expect(step()).toContain('1 /');
  await press();
  expect(step()).toContain('2 /');
  await press();
  // Matches come in document order, so the topic's input precedes the description.
  const [topic, text] = document.querySelectorAll<HTMLInputElement>(
    '[role="dialog"] input[maxlength], [role="dialog"] textarea',
  );
  // The topic is still empty, which keeps Enter on step 3.
  await press();
  expect(step()).toContain('3 /');
  await page.type(topic!, 'Sea');
  await act(async () => text!.focus());
  // In the longer text Enter is needed for a new line; Ctrl+Enter leads on from there.
  await press();
  expect(step()).toContain('3 /');
  await press({ ctrlKey: true });
  expect(step()).toContain('4 /');
  await page.close();
});

test('what was filled in does not go unasked', async () => {
  setUiLanguage('en');
  const close = vi.fn();
  const page = await renderForTest(<CreateProjectWizard onClose={close} />);
  const pressEscape = () =>
    act(async () =>
      document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true })),
    );
  await page.click(document.querySelector<HTMLElement>('[role="radio"]')!);
  await page.click(page.button('Next'));
  await page.click(page.button('Next'));
  await page.type(document.querySelector('input[maxlength]')!, 'Sea');
  // Escape must bring up the question instead of closing, and "Keep editing" must return to the
  // text as it was.
  await pressEscape();
  await page.click(page.button('Keep editing'));
  expect(document.querySelector<HTMLInputElement>('input[maxlength]')?.value).toBe('Sea');
  expect(close).not.toHaveBeenCalled();
  // The close button asks as well. onClose is called once in all, after "Discard".
  await page.click(page.button('Close'));
  await page.click(page.button('Discard'));
  expect(close).toHaveBeenCalledOnce();
  await page.close();
});

test('a breakdown that has failed is no matter once a brief was imported', async () => {
  installTestBridge({ 'vudezi:listImportable': { success: true, tasks: [] } });
  // The failed run lives in a shared store, so it is there for both renders; they differ in the
  // brief alone.
  useVudeziRunStore.setState({ status: 'error', error: 'No credit' });
  const draft = withProjectType(EMPTY_DRAFT, 'viral-replicate');
  const shown = async (vudeziBrief?: VudeziBrief) => {
    const page = await renderForTest(
      <ViralReplicateVudeziStep draft={{ ...draft, vudeziBrief }} change={() => {}} />,
    );
    return page.container.textContent;
  };
  expect(await shown()).toContain('No credit');
  expect(await shown(makeBrief())).not.toContain('No credit');
});
