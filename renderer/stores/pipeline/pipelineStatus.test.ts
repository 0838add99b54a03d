// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import type { WorkflowRunStatus, WorkflowRunSummary } from '../../../common/workflow';
import {
  IDLE_PIPELINE_STATUS,
  mapWorkflowEventToStepId,
  restedStatus,
  statusOfRun,
  withStepStatus,
} from './pipelineStatus';
import { stageDisplayInfo } from './stageDisplayInfo';

/**
 * Plans one step per agent id, named s0, s1 and so on by position. completedSteps is passed
 * through unchecked, so a row may claim more steps than are planned.
 */
function run(status: WorkflowRunStatus, completedSteps: number, ...agentIds: string[]): WorkflowRunSummary {
  const steps = agentIds.map((agentId, at) => ({ stepId: `s${at}`, agentId }));
  const plan = { workflowId: 'w', projectId: 'p', steps };
  const times = { createdAt: 0, updatedAt: 0 };
  return {
    id: 'r',
    workflowId: 'w',
    projectId: 'p',
    status,
    stepCount: steps.length,
    completedSteps,
    plan,
    ...times,
  };
}

// In the first row the writer's step is done and the editor's, at position 2, is running: one of
// two shown steps gives 50. In the second, 9 exceeds the plan, so all steps are done and the run
// shows as completed although it says running. A suspended run marks no step as running, so its
// current step comes from completedSteps instead. An empty plan has no current step and a progress
// of 0.
test.each([
  // Two planned steps of the writer show as one, and both count.
  [run('running', 2, 'viral-writer', 'viral-writer', 'video-editor'), 'running', '6-video-synthesis', 50],
  [run('running', 9, 'researcher', 'stranger'), 'completed', 's1', 100],
  [run('failed', 0, 'researcher', 'viral-writer'), 'error', '2-research', 0],
  [run('suspended', 1, 'researcher', 'viral-writer'), 'paused', '3-script', 50],
  [run('running', 0), 'running', '', 0],
])('a run as the pipeline shows it: %#', (summary, status, currentStep, progress) => {
  expect(statusOfRun(summary)).toMatchObject({ status, currentStep, progress });
});

test('step after step', () => {
  // Folds the changes over the idle status; a step joins the list when it is first named.
  const after = (...changes: [string, string, string?][]) =>
    changes.reduce((status, change) => withStepStatus(status, ...change), IDLE_PIPELINE_STATUS);

  expect(after(['3-script', 'completed'])).toMatchObject({
    status: 'completed',
    currentStep: '3-script',
    progress: 100,
    steps: [{ id: '3-script', status: 'done' }],
  });
  // A cancelled step becomes skipped, which lets the run be over but does not count as done: 2 of
  // 3 rounds to 67.
  const skipped = after(['a', 'done'], ['b', 'cancelled'], ['c', 'done']);
  expect(skipped).toMatchObject({ status: 'completed', progress: 67 });
  // One failed step outweighs a running one, while currentStep follows the latest change.
  expect(after(['a', 'failed'], ['b', 'running'])).toMatchObject({ status: 'error', currentStep: 'b' });
  // Plain objects inherit a "constructor", so the lookup has to heed own keys only.
  expect(after(['a', 'constructor']).steps[0]?.status).toBe('pending');
  // A repeated error without a text keeps the earlier text, but any other status in between drops
  // it.
  expect(after(['a', 'error', 'broken'], ['a', 'error']).steps[0]?.error).toBe('broken');
  expect(after(['a', 'error', 'broken'], ['a', 'done'], ['a', 'error']).steps[0]?.error).toBeUndefined();
});

test('a chat is named after its stage, by whichever id', () => {
  expect(stageDisplayInfo('4-storyboard')).toMatchObject({ stageId: 'storyboard', icon: '⊞' });
  expect(stageDisplayInfo('elsewhere')).toMatchObject({ icon: '?', label: 'elsewhere' });
});

test('when the agents stop, nothing looks at work any more, and what is done stays done', () => {
  const steps = [
    ['a', 'done'],
    ['b', 'running'],
    ['c', 'awaiting_approval'],
  ] as const;
  // The step awaiting approval makes the whole paused here; after the rest both begun steps are
  // pending and the whole is idle.
  const busy = steps.reduce((status, [id, next]) => withStepStatus(status, id, next), IDLE_PIPELINE_STATUS);
  const rested = restedStatus(busy);
  expect([rested.status, ...rested.steps.map(({ status }) => status)]).toEqual([
    'idle',
    'done',
    'pending',
    'pending',
  ]);
});

// With a run, the plan decides: s1 leads to its agent's stage, and a step outside the plan keeps
// its own id even if taskType names a known agent. Without a run, taskType is tried first, then
// the stage names, and an event without a step id falls back to 1-topic.
test.each([
  [{ stepId: 's1', taskType: 'x' }, run('running', 0, 'researcher', 'viral-writer'), '3-script'],
  [{ stepId: 'other', taskType: 'researcher' }, run('running', 0, 'researcher'), 'other'],
  [{ stepId: '__workflow__', taskType: 'prompt-master' }, undefined, '4-prompts'],
  [{ stepId: 'script' }, undefined, '3-script'],
  [{ stepId: 'prompts' }, undefined, '4-prompts'],
  [{ taskType: 'stranger' }, undefined, '1-topic'],
])('the event %j belongs to a step', (event, ofRun, stepId) => {
  expect(mapWorkflowEventToStepId(event, ofRun)).toBe(stepId);
});
