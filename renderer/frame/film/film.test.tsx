// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import { createCanvasEdge, type ShotKey } from '../../../common/canvas';
import type { FilmState, FilmStep } from '../../../common/compositions';
import type { Place, ProjectRecord } from '../../../common/project';
import { emptyShot } from '../../../common/storyboard';
import type { MediaTaskItem } from '../../../common/tasks';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useCanvasStore, useChatSessionStore, useMediaTaskStore, useProjectStore } from '../../stores';
import { NextStep } from './NextStep';

const place: Place = { scope: 'single', projectId: 'p' };

/**
 * Both are shared by the whole file: the bridge is made anew before each test, while shown must be
 * set by the test itself, as afterEach closes it.
 */
let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;

/**
 * A canvas with nothing left to do. Tests lay their differences over it, so { missing: 5 } alters
 * that count alone.
 */
const allMade = { total: 5, generating: 0, missing: 0, outdated: 0, left: [] };

/** What the files at the place tell. */
function lay(
  step: FilmStep,
  media: Partial<FilmState['media']> = {},
  bareShots: ShotKey[] = [],
  hasShots = false,
  cut: Pick<FilmState, 'cutAt' | 'lostFiles'> = {},
) {
  // The parts of the cut are spread in last and are absent unless given, so a test without them
  // has neither a time of the cut nor lost files.
  const state = { step, hasShots, media: { ...allMade, ...media }, heldUp: {}, bareShots, ...cut };
  bridge.answer({ 'zeravuraru:filmState': ipcOk(state) });
}

beforeEach(() => {
  setUiLanguage('en');
  // The bar asks for plan files that lag behind wherever it is drawn. The answer here is none, and
  // a test that needs some overrides it.
  bridge = installTestBridge({ 'chat:planFilesBehind': ipcOk({ files: [] }) });
  // The stores live as long as the module, so what one test leaves in them would show in the bar
  // of the next.
  useMediaTaskStore.setState({ tasks: [], historyTasks: [] });
  useChatSessionStore.setState({ orchestratorMessages: [] });
  useProjectStore.setState({ activeProject: null });
});
afterEach(() => shown.close());

// textContent joins the sentence and the button without a space: 'The cut is ready' and 'Render
// film' become one string. Each expected text thus checks the button together with its sentence.
test.each<[string, FilmStep, string]>([
  ['nothing is cut', 'none', 'No workflow running'],
  ['a cut waits', 'cut', 'The cut is readyRender film'],
  ['the film shows the cut', 'film', 'The film is readyPreview'],
  ['the canvas has changed since', 'behind', 'The canvas has changed since the cutStart editing'],
])('the next step is named by its button when %s', async (_, step, text) => {
  lay(step);
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toContain(text);
});

// In both rows the chat is empty and hasShots is true, so the storyboard alone must count as a
// plan. For a cut that is behind, one outdated medium puts the update before the editing.
test.each<[FilmStep, Partial<FilmState['media']>, string]>([
  ['none', { missing: 5 }, 'The canvas is readyStart generating'],
  ['behind', { outdated: 1 }, 'Media to update: 1Update media'],
])(
  'a storyboard goes on without the reply that told of it, also with a cut that is %s',
  async (step, media, text) => {
    lay(step, media, [], true);
    shown = await renderForTest(<NextStep place={place} />, '/project/p');
    expect(shown.container.textContent).toContain(text);
  },
);

test('the film of an episode is not offered beside itself', async () => {
  lay('film');
  const episode: Place = { scope: 'episode', projectId: 'p', episodeId: 'ep-001' };
  // The path is the canvas of the episode, not its film, so the button is there at first and can
  // be pressed.
  shown = await renderForTest(<NextStep place={episode} />, '/project/p/episodes/ep-001/canvas');
  await shown.click(shown.button('Preview'));
  // The lookahead fails if 'Preview' follows the sentence directly, which is how the button would
  // show up in the joined text.
  expect(shown.container.textContent).toMatch(/^The film is ready(?!Preview)/);
});

/** Tells of a finished canvas. */
function reply(timestamp: string, episodeId?: string) {
  // JSON.stringify leaves out an undefined episodeId, so a reply for a single film carries no such
  // key at all.
  const canvas = { agentId: 'assetGraphBuilder', status: 'complete', stepIndex: 5, episodeId };
  const parts = [{ type: 'phase-milestone' as const, content: JSON.stringify(canvas) }];
  return { id: timestamp, role: 'assistant' as const, content: '', timestamp, parts };
}

// The message names ep-001 in both rows and 5 media are missing in both; just the open episode
// differs. For ep-002 the message must not count as a plan, so the bar stays idle.
test.each([
  ['ep-001', 'The canvas is readyStart generating'],
  ['ep-002', 'No workflow running'],
])('only the first episode is planned, and %s is open', async (episodeId, text) => {
  lay('none', { missing: 5 });
  useChatSessionStore.setState({ orchestratorMessages: [reply('2027-01-01T00:00:05Z', 'ep-001')] });
  shown = await renderForTest(
    <NextStep place={{ scope: 'episode', projectId: 'p', episodeId }} />,
    '/project/p',
  );
  expect(shown.container.textContent).toContain(text);
});

test('media to be made come before the film, as long as there are any that a run may order', async () => {
  lay('cut', { missing: 1, outdated: 1 });
  useChatSessionStore.setState({ orchestratorMessages: [reply('2027-01-01T00:00:00Z')] });
  shown = await renderForTest(<NextStep place={place} />, '/project/p/canvas');
  // 1 missing and 1 outdated make 2. The render button stays beside the other, since a cut may be
  // rendered without the new media.
  expect(shown.container.textContent).toContain('Media to make: 2Make what is missingRender film');
  // Now nothing is missing or outdated, but one medium is left that no model can make. No
  // generation is offered for it; it is only named.
  lay('film', { left: [{ id: 'n', name: 'Rustle', why: 'noModel' }] });
  // A new answer on the bridge changes nothing by itself. This event makes the bar ask for the
  // film's state again, and act lets the result be drawn.
  await act(async () => bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] }));
  // It is nobody's next step, but the user knows what is missing, and what to do about it.
  expect(shown.container.textContent).toMatch(/^The film is ready.*“Rustle”.*settings.*Preview/);
});

/** The end of a render, as the queue tells it. */
function endRender(error: string, updatedAt: number) {
  const end = {
    queueType: 'zeravuraru-render',
    status: 'failed',
    projectId: 'p',
    error,
    updatedAt,
    request: {},
  };
  useMediaTaskStore.setState({ tasks: [end as unknown as MediaTaskItem] });
}

// The cut is made at 10. A failure at 20 belongs to it and is told; one at 5 came before it and is
// not. 'Aborted' is not told even at 20, as a cancelled render is no trouble.
test.each<[string, string, number, RegExp]>([
  ['has failed', 'The page did not open', 20, /^Rendering failed: The page did not openRender film/],
  ['has failed with an earlier page', 'The page did not open', 5, /^The cut is readyRender film/],
  ['was cancelled', 'Aborted', 20, /^The cut is readyRender film/],
])('the bar tells when a render %s', async (_, error, at, text) => {
  lay('cut', {}, [], false, { cutAt: 10 });
  // Laid in the store before the render, so the first picture of the bar already has to weigh the
  // failure against the time of the cut.
  endRender(error, at);
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toMatch(text);
});

test('a page that names films which are gone is no finished cut, nor one that only lags behind', async () => {
  // The step alone would give the sentence about a changed canvas. The lost file must replace that
  // sentence, while the button for 'behind' stays.
  lay('behind', {}, [], false, { lostFiles: ['sea.mp4'] });
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toMatch(/^Files of the film are gone: “sea.mp4”Start editing/);
});

/** The last run of the open project, as the index tells it. */
function failRun(workflowId: string, errors: string[]) {
  // The plan names the project and no episode, so the run belongs to the single film that most of
  // these tests open.
  const plan = { workflowId, projectId: 'p', steps: [] };
  // The time 20 is what a cut is measured against: one at 10 is older than the failure, one at 30
  // is newer.
  const run = { id: 'r', status: 'failed', updatedAt: 20, workflowId, plan, errors };
  bridge.answer({ 'workflow:getRuns': { runs: [run as unknown as WorkflowRunSummary] } });
  useProjectStore.setState({ activeProject: { id: 'p' } as ProjectRecord });
}

// One failed run is kept throughout while the film's state changes around it four times, so what
// comes and goes in the bar depends on that state alone.
test('before the next try stands why the last one has failed, as long as something is to be made', async () => {
  lay('none', { missing: 5 }, [], true);
  // The reason comes as a line of a list. The text expected below has no dash, so its removal is
  // checked too.
  failRun('video-production-generate', ['- Sea: No credit']);
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  const failure = 'The last generation failed: Sea: No credit';
  expect(shown.container.textContent).toMatch(new RegExp(`^${failure}The canvas is readyStart generating`));
  // The cut at 10 is older than the failure at 20, so the reason must still stand before the
  // sentence.
  lay('behind', {}, [], true, { cutAt: 10 });
  const look = () =>
    act(async () => bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['canvas'] }));
  await look();
  expect(shown.container.textContent).toMatch(new RegExp(`^${failure}The canvas has changed`));
  // Somebody has cut since.
  lay('behind', {}, [], true, { cutAt: 30 });
  await look();
  expect(shown.container.textContent).toMatch(/^The canvas has changed/);
  // At this step nothing is left to be made, so the old failure has to go although the run is
  // still in the index.
  lay('film', {}, [], true);
  await look();
  expect(shown.container.textContent).toMatch(/^The film is ready/);
});

test('an article that was not written is no run that never began', async () => {
  // There is no storyboard and no reply about a canvas, so the trouble has to come by way of the
  // article and not as the failure of a generation.
  lay('none');
  failRun('article', ['No credit']);
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toMatch(/^The last generation failed: No credit\//);
});

test('a run that was cut off goes on by a press', async () => {
  lay('none', { missing: 5 });
  const steps = [{ stepId: 'generate-assets', agentId: 'asset-generator' }];
  const plan = { workflowId: 'video-production-generate', projectId: 'p', steps };
  // The run is suspended with no step completed, so it stands at the first step of its plan, whose
  // label the bar has to show.
  const run = { id: 'r', projectId: 'p', status: 'suspended', completedSteps: 0, plan } as WorkflowRunSummary;
  bridge.answer({ 'workflow:getRuns': { runs: [run] }, 'workflow:resume': { success: true } });
  useProjectStore.setState({ activeProject: { id: 'p' } as ProjectRecord });
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toContain('Asset Graph BuilderPausedGo on generating');
  await shown.click(shown.button('Go on generating'));
  // The bridge keeps what it was asked, so this shows that the press resumes this very run by its
  // id.
  expect(bridge.asked).toContainEqual(['workflow:resume', 'r']);
});

// The film is finished and one document has changed. The sentence speaks of the plan, yet the
// button for the film stays behind the one for the update.
test('a document that was changed is followed by the others at a press, and the film stays in reach', async () => {
  lay('film');
  bridge.answer({ 'chat:planFilesBehind': ipcOk({ files: ['storyboard.md'] }) });
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toMatch(/^The rest follows the old planUpdate the restPreview/);
});

test('what the canvas has gained gets in by a word in the talk, and what is being typed there stays', async () => {
  lay('behind');
  // Notes the draft at the moment of sending. Afterwards the store holds the user's own text
  // again, so the words that were sent could not be seen there.
  const sendOrchestratorMessage = vi.fn(async () => {
    sent = useChatSessionStore.getState().draftInput;
  });
  // Declared after the function that sets it, which works because that function first runs at the
  // click, when this line has long been passed.
  let sent = '';
  useChatSessionStore.setState({ draftInput: 'Half a', sendOrchestratorMessage });
  shown = await renderForTest(<NextStep place={place} />, '/project/p/canvas');
  await shown.click(shown.button('Start editing'));
  // Three things in one go: the words of the button were sent, the half-typed draft is back, and
  // the page has moved from the canvas to the overview.
  expect([sent, useChatSessionStore.getState().draftInput, shown.path()]).toEqual([
    'Start editing',
    'Half a',
    '/project/p',
  ]);
});

test('a film that is being rendered tells how far it is, and is not offered twice', async () => {
  // The files tell of a cut to the end of the test. That it is being rendered is known from the
  // task in the store alone.
  lay('cut');
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  const task = {
    queueType: 'zeravuraru-render',
    status: 'generating',
    projectId: 'p',
    progress: 40,
    request: {},
  };
  await act(async () => useMediaTaskStore.setState({ tasks: [task as unknown as MediaTaskItem] }));
  expect(shown.container.textContent).toContain('Rendering the film40%');
  // With no button at all, neither a second render nor a generation can be started from the bar
  // meanwhile.
  expect(shown.container.querySelector('button')).toBeNull();
});

test('a shot that the user has added is laid out like the one beside it, on its canvas', async () => {
  // Gives the shots s1 and s2, numbered 1 and 2, with the descriptions 'Sea s1' and 'Sea s2',
  // which are to become the prompts of their images.
  const shots = ['s1', 's2'].map((id, at) => ({ ...emptyShot(at + 1), id, description: `Sea ${id}` }));
  const at = { x: 0, y: 0 };
  // The board holds both shots, but there is an image for s1 only. That image is the pattern the
  // node for s2 has to follow.
  const nodes = [
    { id: 'board', type: 'storyboard', position: at, data: { shots, customColumns: [], label: '' } },
    { id: 'face', type: 'aiImage', position: { x: 900, y: 0 }, data: { label: 'Shot 01', prompt: 'Sea s1' } },
  ];
  lay('cut', {}, [{ nodeId: 'board', shotId: 's2' }]);
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toContain('New shots without media: 1Add media nodesRender film');
  await shown.click(shown.button('Add media nodes'));
  // The press has changed the page, but no canvas of 'p' is loaded yet, so the laying out waits
  // for a change in the canvas store.
  expect(shown.path()).toBe('/project/p/canvas');
  // The page has opened it.
  const edges = [createCanvasEdge('board', 'face', 'shot-s1')];
  // This change is what the waiting press listens for: the loaded project now matches, and the
  // shot is laid out. The edge ties the image to s1, which marks it as the media of that shot.
  await act(async () => useCanvasStore.setState({ loadedProjectId: 'p', nodes, edges }));
  // Index 2 is the first place after the two nodes given above, so it holds the new one. Its label
  // counts on from 'Shot 01', and its prompt comes from the description of s2.
  expect(useCanvasStore.getState().nodes[2]?.data).toMatchObject({ label: 'Shot 02', prompt: 'Sea s2' });
  // The preparation before each test does not touch the canvas store, so the test that fills it
  // has to empty it.
  useCanvasStore.getState().resetCanvas();
});
