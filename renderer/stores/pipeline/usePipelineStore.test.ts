// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProjectRecord } from '../../../common/project';
import type { WorkflowRunSummary } from '../../../common/workflow';
import { installTestBridge } from '../../installTestBridge';
import { usePipelineStore, useProjectStore, useWorkflowRunStore } from '..';

/**
 * Reads the state afresh at each call, since a snapshot kept from before a change would not show
 * it.
 */
const pipeline = () => usePipelineStore.getState();
// Two planned steps of one agent, which show as one.
const steps = ['a', 'b'].map((stepId) => ({ stepId, agentId: 'researcher' }));
const plan = { workflowId: 'w', projectId: 'p', steps };
const run = { id: 'r', status: 'running', completedSteps: 0, plan } as WorkflowRunSummary;

/**
 * The record carries nothing but an id, and the cast hides the missing fields from the compiler.
 */
function openProject(id: string | null): void {
  useProjectStore.setState({ activeProject: id ? ({ id } as ProjectRecord) : null });
}

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // The stores outlive each test. Going through null makes opening "p" a real change of project
  // even after a test that ended with "p" open, so nothing is carried over from it.
  openProject(null);
  openProject('p');
});

test('a run is paused and goes on', async () => {
  const bridge = installTestBridge({
    'workflow:getRuns': { runs: [run] },
    'workflow:suspend': { success: true },
    'workflow:resume': { success: false, error: 'Workflow run not found: r' },
  });
  expect((await pipeline().pausePipeline('p')).status).toBe('paused');
  // The bridge keeps no state of its own, so the list has to be told that the run is suspended
  // now. The resume that follows is still refused, and the pipeline must stay paused.
  bridge.answer({ 'workflow:getRuns': { runs: [{ ...run, status: 'suspended' }] } });
  expect((await pipeline().resumePipeline('p')).status).toBe('paused');
  bridge.answer({ 'workflow:resume': { success: true } });
  // Both planned steps belong to the researcher, so the current step is that agent's stage and not
  // "a".
  expect(await pipeline().resumePipeline('p')).toMatchObject({
    status: 'running',
    currentStep: '2-research',
  });
  expect(pipeline().isRunning).toBe(true);
});

test('the run of another episode neither shows here nor ends with what is stopped here', async () => {
  const episodes = ['ep-001', 'ep-002'].map((id) => ({ id }));
  const series = { id: 'p', seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' };
  useProjectStore.setState({ activeProject: series as ProjectRecord });
  // The run belongs to ep-001 while ep-002 is the active episode; project and agent are the same,
  // so the episode alone tells them apart.
  const other = { ...run, plan: { ...run.plan, episodeId: 'ep-001' } };
  const bridge = installTestBridge({ 'workflow:getRuns': { runs: [other] } });
  useWorkflowRunStore.getState().setRuns([other]);
  const event = { runId: 'r', stepId: 'a', taskType: 'researcher', status: 'running' } as const;
  useWorkflowRunStore.getState().addTaskEvent(event);
  expect((await pipeline().pausePipeline('p')).status).toBe('idle');
  // Looking up the runs is the only request allowed: a workflow:suspend here would have stopped
  // the other episode's work.
  expect(bridge.asked.map(([channel]) => channel)).toEqual(['workflow:getRuns']);
});

test('a cancelled run is gone, one that does not let itself be cancelled is not', async () => {
  const bridge = installTestBridge({
    'workflow:getRuns': { runs: [run] },
    'workflow:cancel': { success: false, error: 'no' },
  });
  // Puts the run on show first, so that the refused cancel has a running status to leave in place.
  pipeline().hydrateWorkflowRun(run);
  expect((await pipeline().cancelPipeline('p')).status).toBe('running');
  bridge.answer({ 'workflow:cancel': { success: true } });
  // A successful cancel leads back to idle, not to a status of "cancelled".
  expect((await pipeline().cancelPipeline('p')).status).toBe('idle');
});

test('another project does not show the progress of the last one', () => {
  useWorkflowRunStore.getState().setRuns([run]);
  pipeline().hydrateWorkflowRun(run);
  // Switching the project is the only step taken here; both stores have to empty themselves in
  // response.
  openProject('q');
  expect(pipeline()).toMatchObject({ isRunning: false, pipelineStatus: { status: 'idle', steps: [] } });
  expect(useWorkflowRunStore.getState().runs).toEqual([]);
});

test('a step event starts the pipeline, the end of the run ends it', () => {
  const { setRuns, addTaskEvent } = useWorkflowRunStore.getState();
  setRuns([run]);
  addTaskEvent({ runId: 'r', stepId: 'a', taskType: 'researcher', status: 'running' });
  expect(pipeline().pipelineStatus.steps).toMatchObject([{ id: '2-research', status: 'running' }]);
  // This event names the whole run and no planned step, yet the step that was running has to take
  // over the failure and its text.
  addTaskEvent({
    runId: 'r',
    stepId: '__workflow__',
    taskType: '__workflow__',
    status: 'failed',
    error: 'x',
  });
  expect(pipeline().pipelineStatus.steps).toMatchObject([{ status: 'error', error: 'x' }]);
});

test('a refused render or check says why', async () => {
  // The first refusal brings a reason, which must reach the caller as it is; the second brings an
  // empty one, which must give way to a general message.
  installTestBridge({
    'zeravuraru:lint': { success: false, error: 'CLI not found' },
    'zeravuraru:enqueueRender': { success: false, error: '' },
  });
  await expect(pipeline().lintZeravuraruProject('p')).rejects.toThrow('CLI not found');
  await expect(pipeline().enqueueZeravuraruRender('p')).rejects.toThrow(
    'Failed to enqueue ZeravUraru render',
  );
});
