import { beforeAll, expect, test } from 'vitest';
import type { CompletionScorer, IterationReport } from '../../../platform/agents';
import { makeProject, useFreshHome } from '../../../tests/projects';
import { createCompletionScorers, judgeIteration } from './completion';
import type { DelegationRun } from './delegation/DelegationRun';
import { startDelegation } from './delegation/startDelegation';

beforeAll(() => void useFreshHome());

const makeRun = (facts: Partial<DelegationRun>) =>
  ({ projectId: 'p1', signal: new AbortController().signal, hasPlanned: true, ...facts }) as DelegationRun;
type ScoredRun = Parameters<CompletionScorer['score']>[0];
const dispatched = '已 dispatch video-production-generate。';
const summary = '已生成文件：canvas.json。节点统计：3。待你确认。';

test.each<[string, Partial<DelegationRun>, Partial<IterationReport>, string | undefined]>([
  ['much work and no words', {}, { iteration: 15, text: 'x'.repeat(99) }, 'stop 已完成足够迭代'],
  ['a little less work', {}, { iteration: 14 }, undefined],
  [
    'generation without a report',
    {},
    { text: dispatched, isFinal: true },
    'go on 检测到 video-production-generate',
  ],
  ['generation with its report', {}, { text: `${dispatched}执行摘要：…`, isFinal: true }, undefined],
  [
    'generation that was only talked about',
    { hasPlanned: false },
    { text: dispatched, isFinal: true },
    undefined,
  ],
  ['a plan without its summary', { summaryDue: true }, { isFinal: true }, 'go on 规划阶段文件已齐全'],
  ['a plan with its summary', { summaryDue: true }, { text: summary, isFinal: true }, undefined],
  ['a run that the user stopped', { signal: AbortSignal.abort() }, {}, 'stop 用户已停止当前执行'],
])('after a step: %s', async (_, facts, report, verdict) => {
  const step = { iteration: 1, text: '', finishReason: 'tool-calls', isFinal: false, ...report };
  const said = await judgeIteration(makeRun(facts), step);
  const told = said && `${said.continue ? 'go on' : 'stop'} ${said.feedback}`;
  if (verdict) expect(told).toContain(verdict);
  else expect(told).toBeUndefined();
});

test('a missing file is asked for again twice, then the run may end', async () => {
  await makeProject();
  const [files] = createCompletionScorers(makeRun({}));
  const scores: number[] = [];
  for (let check = 0; check < 3; check++) {
    scores.push((await files!.score({ output: '' } as ScoredRun)).score);
  }
  expect(scores).toEqual([0, 0, 1]);
});

test('no run delegates without end', async () => {
  const request = { agentKey: 'researcher', prompt: '', runId: 'r', toolCallId: 'c' };
  expect(await startDelegation(makeRun({ attempts: 50 }), request)).toEqual({
    proceed: false,
    reason: '已达到最大迭代次数，请总结当前结果。',
  });
});
