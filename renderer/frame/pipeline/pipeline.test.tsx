// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { StageDocumentStatus } from '../../../common/pipeline';
import type { ProjectRecord } from '../../../common/project';
import { WHOLE_WORKFLOW, type WorkflowRunSummary, type WorkflowTaskEvent } from '../../../common/workflow';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useChatSessionStore, useHiddenStagesStore, usePipelineStore, useProjectStore } from '../../stores';
import { agentsAtWork } from './cardState';
import { PipelineBar } from './PipelineBar';

const project = { id: 'p', topic: 'Sea', description: 'A film', projectType: 'general' } as ProjectRecord;
/**
 * The plan has a single step, so a pipeline shown from this run lists one step and no more.
 */
const plan = { workflowId: 'w', projectId: 'p', steps: [{ stepId: 'a', agentId: 'researcher' }] };
const run = { id: 'r', status: 'running', completedSteps: 0, plan } as WorkflowRunSummary;
/**
 * The task type is the id of the agent, from which the card is found. An event for the whole run
 * repeats its step id there instead.
 */
const event = (runId: string, stepId: string, status: WorkflowTaskEvent['status']): WorkflowTaskEvent => ({
  runId,
  stepId,
  taskType: stepId === '__workflow__' ? stepId : 'researcher',
  status,
});

const written = (stageId: string, status: StageDocumentStatus) => {
  const rest = { source: 'generated', updatedAt: '', contentPreview: 'Text.', path: '' };
  return { stageId, stageName: stageId, status, ...rest };
};

let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;
/**
 * Takes the place of the disk: the bridge below saves into it and answers from it, so a test can
 * look at what was written.
 */
const files = new Map<string, string>();
const chat = () => useChatSessionStore.getState();
const steps = () =>
  usePipelineStore.getState().pipelineStatus.steps.map(({ id, status }) => `${id} ${status}`);

/**
 * The icon ends its class list with the status, so "stage-status stage-status--done" gives "done".
 * One entry comes back for each card in view, in their order.
 */
const badges = () =>
  [...document.querySelectorAll('.stage-card__badge svg')].map((badge) =>
    badge.classList.value.split('--').at(-1),
  );

beforeEach(async () => {
  setUiLanguage('en');
  localStorage.clear();
  files.clear();
  useChatSessionStore.setState({ attachments: [], draftInput: '' });
  // Going through null makes the next line a change even if the test before left this very object
  // open.
  useProjectStore.setState({ activeProject: null });
  useProjectStore.setState({ activeProject: project, chatActionTrigger: null, openedFile: null });
  // The bridge must stand before the bar is rendered, since the bar asks for runs and documents as
  // soon as it is mounted.
  bridge = installTestBridge({
    'workflow:getRuns': { runs: [] },
    'chat:planFilesBehind': ipcOk({ files: [] }),
    'agent:getStatus': ipcOk({ runningCount: 0, runningAgents: [], recentCompletions: [] }),
    'pipeline:listStageDocuments': ipcOk([written('topic', 'ready'), written('storyboard', 'stale')]),
    'file:exists': ({ path }) => ipcOk({ exists: files.has(path) }),
    'file:save': ({ path, content = '' }) => {
      files.set(path, content);
      return ipcOk({ path });
    },
    'file:readFile': ({ path }) => ipcOk({ path, content: files.get(path) ?? '' }),
  });
  // It starts on the canvas, so that a test can tell from the path that a press led somewhere
  // else.
  shown = await renderForTest(<PipelineBar />, '/project/p/canvas');
});
afterEach(() => shown.close());

test('running a stage fills the chat with what is there, and sends nothing', async () => {
  await shown.click(shown.button('Generate Creative Writer'));
  // The bridge lists two documents, but the stale storyboard does not go along with the script.
  expect(chat().attachments.map(({ path }) => path)).toEqual(['topic.md']);
  expect(useProjectStore.getState().chatActionTrigger).toMatchObject({ stageId: 'script', autoSend: false });
  expect(shown.path()).toBe('/project/p');
});

test('the plan begins with the topic and its description', async () => {
  await shown.click(shown.button('Generate Planner Director'));
  // The planner gets the topic as text in the draft. The next line makes sure that nothing is
  // attached and no action is triggered besides.
  expect(chat().draftInput).toContain('Sea\n\nA film');
  expect([chat().attachments, useProjectStore.getState().chatActionTrigger]).toEqual([[], null]);
});

test('in a series the cards stand for the open episode', async () => {
  const episodes = ['ep-001', 'ep-002'].map((id) => ({ id, title: id }));
  const series = { ...project, seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' } as ProjectRecord;
  // Both answers depend on the episode, so a request that named the wrong one, or none, would
  // change the count of finished cards below.
  bridge.answer({
    'pipeline:listStageDocuments': ({ episodeId }) =>
      ipcOk(episodeId === 'ep-002' ? [written('topic', 'ready'), written('script', 'ready')] : []),
    'file:readFile': (file) =>
      ipcOk({
        path: '',
        content:
          'episodeId' in file && file.episodeId === 'ep-002'
            ? '{"nodes":[{"data":{"shots":[{}]}}]}'
            : '{"nodes":[{"data":{"prompt":"A cat"}}]}',
      }),
  });
  await act(async () => useProjectStore.setState({ activeProject: series }));
  const finished = () => badges().filter((badge) => badge === 'done').length;
  // Two are the listed topic and script. The third comes from the file whose node has shots.
  expect(finished()).toBe(3);
  expect(document.querySelector('.pipeline-bar__summary')?.textContent).toMatch(/^ep-002/);
  await shown.click(shown.button('Generate Storyboard Writer'));
  // The canvas is what the graph builder leaves: there is no document of it.
  await shown.click(shown.button('Editor'));
  // The topic lies at the root of the project and the script in the folder of its episode. The
  // second press has added nothing.
  expect(chat().attachments.map(({ path }) => path)).toEqual(['topic.md', 'episodes/ep-002/script.md']);
  await act(async () =>
    useProjectStore.setState({ activeProject: { ...series, activeEpisodeId: 'ep-001' } }),
  );
  // No document is listed for this episode, and a node with a mere prompt finishes no stage.
  expect(finished()).toBe(0);
});

test('the bar says that the agents wait, and stops them, only where they work', async () => {
  const episodes = ['ep-001', 'ep-002'].map((id) => ({ id, title: id }));
  const series = { ...project, seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' } as ProjectRecord;
  // A function, since the text has to be read anew after each change.
  const summary = () => document.querySelector('.pipeline-bar__summary')?.textContent;
  await act(async () => {
    useProjectStore.setState({ activeProject: series });
    // The question is open though no run and no agent is at work, as it may be after a restart.
    const interactionGate = { active: true, kind: 'stage_approval' as const };
    useChatSessionStore.setState({ interactionGate, workedEpisodeId: 'ep-001' });
  });
  // The question is about ep-001 while ep-002 is open, so the bar neither shows it nor offers to
  // stop it.
  expect(summary()).not.toMatch(/Paused|Stop/);
  await act(async () =>
    useProjectStore.setState({ activeProject: { ...series, activeEpisodeId: 'ep-001' } }),
  );
  expect(summary()).toMatch(/Paused.*Stop/);
  // The chat store outlives the test and beforeEach does not reset the gate, so an open question
  // would reach the tests that follow.
  useChatSessionStore.setState({
    interactionGate: { active: false, kind: null },
    workedEpisodeId: undefined,
  });
});

test('a document that is missing is begun, with the header of a stage', async () => {
  // The arrows are list items too, so the third item is the second card, that of the research. Its
  // first button is the pencil, as nobody is editing the stages.
  const [research] = document.querySelectorAll<HTMLElement>(
    '.stage-card:nth-of-type(3) .stage-card__actions button',
  );
  await shown.click(research!);
  // The pattern is anchored at both ends: the file holds the header and an empty body, nothing
  // else.
  expect(files.get('research.md')).toMatch(
    /^---\nstage: research\nstatus: ready\nsource: manual-edited\nupdatedAt: .+\n---\n\n$/,
  );
  expect(useProjectStore.getState().openedFile).toMatchObject({ path: 'research.md', kind: 'markdown' });
  expect(shown.path()).toBe('/project/p/file?path=research.md');
});

test('a card tells whether its document is there, and up to date', async () => {
  // The topic is ready and the storyboard stale, as the bridge lists them. Research and script are
  // not listed, so they fall back to their pending steps.
  expect(badges().slice(0, 4)).toEqual(['done', 'pending', 'pending', 'stale']);
  // One that was begun with the pencil, and one that follows an older script.
  const research = { ...written('research', 'ready'), contentPreview: '' };
  bridge.answer({
    'pipeline:listStageDocuments': ipcOk([
      research,
      written('script', 'ready'),
      written('storyboard', 'ready'),
    ]),
    'chat:planFilesBehind': ipcOk({ files: ['storyboard.md'] }),
  });
  // The new answers show only once something asks for them, and the news of changed files makes
  // the bar do so.
  await act(async () =>
    bridge.send('file:watcher:changed', { projectId: 'p', scopes: ['pipeline', 'tree'] }),
  );
  // The topic is no longer listed. The research is listed as ready but has no text yet, so it does
  // not count as written. The storyboard is ready too, but it is among the files that are behind,
  // and that wins.
  expect(badges().slice(0, 4)).toEqual(['pending', 'pending', 'done', 'stale']);
});

test('a hidden stage comes back, and the choice is kept', async () => {
  await shown.click(shown.button('Edit stages'));
  // The last card is in view only because the stages are being edited: this one is hidden from the
  // start, which is why its button says "Show stage".
  const publisher = [...document.querySelectorAll('.stage-card')].at(-1)!;
  await shown.click(publisher.querySelector<HTMLElement>('[aria-label="Show stage"]')!);
  await shown.click(shown.button('Edit stages'));
  expect(shown.button('Publish')).toBeTruthy();
  // Loading the choice again shows that it was saved and not merely held in the store.
  await act(async () => useHiddenStagesStore.getState().init('p'));
  // The stage is in view although the list names it. For one that is hidden from the start, being
  // listed means that the user has brought it back.
  expect(useHiddenStagesStore.getState().hiddenIds).toEqual(['publish']);
});

// A success without automatic approval leaves the step running, for the user has yet to decide. A
// failure needs nobody's approval.
test.each([
  ['success', false, 'running'],
  ['success', true, 'done'],
  ['failed', false, 'error'],
] as const)(
  'a delegation that ends with %s, approved automatically: %s',
  async (outcome, autoApprove, status) => {
    await act(async () => useProjectStore.setState({ activeProject: { ...project, autoApprove } }));
    // What is passed in comes last and overrides the start, so an empty object begins the
    // delegation and the second call ends it. The agent's id is in camel case and must still lead
    // to the script.
    const send = (delegation: object, projectId = 'p') =>
      act(async () =>
        bridge.send('chat:supervisorStream', {
          projectId,
          stageId: 'topic',
          runId: 'x',
          type: 'delegation',
          delegationPayload: { agentId: 'viralWriter', status: 'start', ...delegation },
        }),
      );
    await send({}, 'another');
    // A delegation in another project must not even lay out the steps.
    expect(steps()).toEqual([]);
    await send({});
    await send({ status: 'complete', outcome, result: 'text' });
    expect(steps()).toContain(`3-script ${status}`);
  },
);

test("the runs of other projects do not show here, and this project's do in their order", async () => {
  // The events go out together, with no wait between them, so the second arrives while the first
  // still waits for the list of runs.
  const send = (...events: WorkflowTaskEvent[]) =>
    act(async () => {
      for (const one of events) bridge.send('workflow:onTaskUpdate', one);
    });
  await send(event('foreign', 'a', 'running'), event('foreign', 'a', 'completed'));
  expect(steps()).toEqual([]);
  const reads = () => bridge.asked.filter(([channel]) => channel === 'workflow:getRuns').length;
  const before = reads();
  await send(event('foreign', 'b', 'running'));
  // The run was found to be foreign by the first event, so a later one must not cost another read.
  expect(reads()).toBe(before);

  bridge.answer({ 'workflow:getRuns': { runs: [run] } });
  await send(event('r', 'a', 'running'), event('r', 'a', 'completed'));
  // Were the two recorded the wrong way round, the step would end as running.
  expect(steps()).toEqual(['2-research done']);
});

test('the bar folds into one line, which hears that the agents are done', async () => {
  await shown.click(shown.button('Collapse'));
  bridge.answer({ 'workflow:getRuns': { runs: [run] } });
  const hear = (...told: Parameters<typeof event>) =>
    act(async () => bridge.send('workflow:onTaskUpdate', event(...told)));
  await hear('r', 'a', 'running');
  expect(document.querySelector('.pipeline-bar')?.textContent).toContain('Running');
  // The end of the step is not the end of the run. Only the event for the whole workflow, sent
  // next, brings the bar to rest.
  await hear('r', 'a', 'completed');
  await hear('r', WHOLE_WORKFLOW, 'completed');
  expect(document.querySelector('.pipeline-bar')?.textContent).toContain('No workflow running');
  // Whether the bar is open is kept in a store that outlives the test, so it is unfolded again for
  // those that follow.
  await shown.click(shown.button('Expand'));
});

test('a run that was stopped from a phone waits for a press', async () => {
  await shown.click(shown.button('Collapse'));
  bridge.answer({ 'workflow:getRuns': { runs: [run] } });
  const hear = (...told: Parameters<typeof event>) =>
    act(async () => bridge.send('workflow:onTaskUpdate', event(...told)));
  await hear('r', 'a', 'running');
  // The list is changed before the event goes out, so that a read which follows it finds the run
  // suspended.
  bridge.answer({ 'workflow:getRuns': { runs: [{ ...run, status: 'suspended' }] } });
  await hear('r', WHOLE_WORKFLOW, 'suspended');
  // The text of neighbouring elements is joined without spaces: the agent, the status and the
  // offer to go on.
  expect(document.querySelector('.pipeline-bar')?.textContent).toContain('ResearcherPausedGo on');
  await shown.click(shown.button('Expand'));
});

test('agents at work are named as on their cards, those of other projects and episodes are not', async () => {
  // Only the first two belong here. The researcher names no episode and so counts for the whole
  // project; the third works for another episode and the fourth for another project.
  const runningAgents = [
    { agentId: 'researcher', projectId: 'p' },
    { agentId: 'viral-writer', projectId: 'p', episodeId: 'ep-001' },
    { agentId: 'storyboard-master', projectId: 'p', episodeId: 'ep-002' },
    { agentId: 'prompt-master', projectId: 'another' },
  ].map((agent) => ({ ...agent, startedAt: '' }));
  bridge.answer({ 'agent:getStatus': ipcOk({ runningCount: 4, runningAgents, recentCompletions: [] }) });
  const series = { ...project, seriesMode: 'multi', episodes: [{ id: 'ep-001' }] } as ProjectRecord;
  await act(async () => useProjectStore.setState({ activeProject: series }));
  // The event names one agent only, so the second name in the summary must come from asking for
  // the status again.
  await act(async () =>
    bridge.send('agent:onStatusChange', { type: 'start', agentId: 'researcher', timestamp: '' }),
  );
  const summary = () => document.querySelector('.pipeline-bar__work')?.textContent;
  expect(summary()).toBe('Researcher, Creative WriterRunning');
  await shown.click(shown.button('Collapse'));
  // Both forms of the bar use the same summary, so folding must not change the words.
  expect(summary()).toBe('Researcher, Creative WriterRunning');
});

// The first case has a step that is only queued, the second a step whose later event replaces the
// earlier one, and the third the end of a run, which clears a step that never reported its own
// end.
test.each([
  [['a running', 'b queued'], ['researcher']],
  [['a running', 'a completed'], []],
  [['a running', '__workflow__ completed'], []],
])('after %j these work: %j', (heard, agents) => {
  // Each text is a step id and a status with a space between them: "a running" becomes an event of
  // step "a" by the researcher.
  const events = heard.map((text) => {
    const [stepId, status] = text.split(' ') as [string, WorkflowTaskEvent['status']];
    return event('r', stepId, status);
  });
  expect(agentsAtWork({ r: events })).toEqual(agents);
});
