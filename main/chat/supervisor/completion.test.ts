/*
 * Checks the verdict on a step of the orchestrator and the cap on delegations, with bare objects
 * in place of real runs. Each row lays a few facts over quiet defaults and names a piece of the
 * verdict, or `undefined` where judgeIteration must leave the run alone.
 */
import { beforeAll, expect, test } from 'vitest';
import type { IterationReport } from '../../../platform/agents';
import { useFreshHome } from '../../../tests/projects';
import { judgeIteration } from './completion';
import type { DelegationRun } from './delegation/DelegationRun';
import { startDelegation } from './delegation/startDelegation';

beforeAll(() => void useFreshHome());

const makeRun = (facts: Partial<DelegationRun>) =>
  ({ projectId: 'p1', signal: new AbortController().signal, ...facts }) as DelegationRun;

// The first two rows mark the border: 15 idle steps with 99 characters of text stop the run, 14 do
// not.
test.each<[string, Partial<DelegationRun>, Partial<IterationReport>, string | undefined]>([
  ['much trouble and no words', {}, { idleSteps: 15, text: 'x'.repeat(99) }, '还有哪些没有做完'],
  ['a little less trouble', {}, { idleSteps: 14 }, undefined],
  ['much work', {}, { iteration: 50, idleSteps: 1 }, undefined],
  [
    'a plan without a last word',
    { summaryDue: true },
    { end: 'empty', isFinal: true },
    'go on 规划阶段文件已齐全',
  ],
  ['a plan with one, whatever it is', { summaryDue: true }, { end: 'whole', isFinal: true }, undefined],
  ['a run that the user stopped', { signal: AbortSignal.abort() }, {}, 'stop 用户已停止当前执行'],
])('after a step: %s', async (_, facts, report, verdict) => {
  // `report` comes last so that a row's fields win over the defaults.
  const step = {
    iteration: 1,
    idleSteps: 1,
    text: '',
    end: 'unfinished' as const,
    isFinal: false,
    ...report,
  };
  const said = await judgeIteration(makeRun(facts), step);
  const told = said && `${said.continue ? 'go on' : 'stop'} ${said.feedback}`;
  if (verdict) expect(told).toContain(verdict);
  else expect(told).toBeUndefined();
});

test('no run delegates without end', async () => {
  const request = { agentKey: 'researcher', prompt: '', runId: 'r', toolCallId: 'c' };
  // With 50 attempts made, the next one is refused.
  expect(await startDelegation(makeRun({ attempts: 50 }), request)).toEqual({
    proceed: false,
    reason: '已达到最大迭代次数，请总结当前结果。',
  });
});
