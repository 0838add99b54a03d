/*
 * Checks the status tracker on its own, then through the handlers that pass its events to windows.
 * The first test builds a fresh tracker; the second drives the shared one, because that is what
 * the handlers subscribe to.
 */
import { expect, test, vi } from 'vitest';
import { ipc } from '../../../platform/desktop';
import { makeWindow } from '../../../tests/askAsWindow';
import { AgentStatusTracker, agentStatusTracker } from './AgentStatusTracker';
import { registerAgentStatusHandlers } from './registerAgentStatusHandlers';

test('a run keeps its start while agents take turns, and its end is remembered', () => {
  const tracker = new AgentStatusTracker();
  const place = { projectId: 'series', episodeId: 'ep-002' };
  tracker.startRun('run', 'orchestrator', place);
  const { startedAt } = tracker.getStatus().runningAgents[0]!;
  // The key is already running, so this start is ignored: agent, place and start time stay as they
  // were.
  tracker.startRun('run', 'researcher');
  expect(tracker.getStatus().runningAgents).toEqual([{ ...place, agentId: 'orchestrator', startedAt }]);
  tracker.setActiveAgent('run', 'researcher');
  expect(tracker.getStatus()).toMatchObject({
    runningCount: 1,
    runningAgents: [{ ...place, agentId: 'researcher', startedAt }],
  });

  tracker.completeRun('run', 'orchestrator', undefined, { notify: false });
  // The quiet end has already removed the run, so this failure finds no key and leaves no
  // completion behind.
  tracker.failRun('run', 'orchestrator', 'too late');
  expect(tracker.getStatus()).toEqual({ runningCount: 0, runningAgents: [], recentCompletions: [] });

  // 21 endings overflow the log of 20, so the first is dropped; the snapshot then shows the last
  // ten, newest first, from agent-21 down to agent-12.
  for (let at = 1; at <= 21; at++) {
    tracker.startRun(`stream-${at}`, `agent-${at}`);
    tracker.cancelRun(`stream-${at}`, `agent-${at}`);
  }
  const { recentCompletions } = tracker.getStatus();
  expect(recentCompletions).toHaveLength(10);
  expect(recentCompletions[0]).toMatchObject({ status: 'cancelled', message: 'agent-21 cancelled' });
});

test('only windows that asked are told, each once, and a dead one disturbs nobody', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const heard = vi.fn();
  const [broken, living] = [makeWindow(() => raise()), makeWindow(heard)];
  registerAgentStatusHandlers();
  registerAgentStatusHandlers();
  // The living window asks twice but is held once in a set, so it hears each event once.
  for (const window of [broken, living, living]) await ipc.invoke(window, 'agent:getStatus', undefined);
  agentStatusTracker.startRun('run', 'researcher');
  agentStatusTracker.failRun('run', 'researcher', 'no answer');
  expect(heard.mock.calls.map(([channel, { type, message }]) => [channel, type, message])).toEqual([
    ['agent:onStatusChange', 'started', undefined],
    ['agent:onStatusChange', 'error', 'no answer'],
  ]);
});

function raise(): never {
  throw new Error('gone');
}
