// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useChatSessionStore, useProjectStore } from '../../stores';
import { InteractionBar } from './InteractionBar';

// Goes through both states of one mounted bar: first the question belongs to an episode that is
// not open, then that episode is opened.
test('a question names its episode while another one is open', async () => {
  installTestBridge();
  const episodes = ['ep-001', 'ep-002'].map((id) => ({ id, title: `Title of ${id}` }));
  // The cast allows a record with just the fields that this test needs.
  const series = { id: 'p', seriesMode: 'multi', episodes, activeEpisodeId: 'ep-002' } as ProjectRecord;
  useProjectStore.setState({ activeProject: series });
  const ids = { projectId: 'p', stageId: 'topic', streamId: 's', runId: 'r', toolCallId: 'c' };
  useChatSessionStore.setState({
    pendingSupervisorSuspend: { ...ids, toolName: 'ask', suspendPayload: { message: 'Which?' } },
    interactionGate: { active: true, kind: 'supervisor_suspend' },
    workedEpisodeId: 'ep-001',
  });
  const page = await renderForTest(<InteractionBar />);
  expect(page.container.textContent).toContain('Title of ep-001');
  // The store changes while the bar is mounted. Awaiting act lets React finish drawing before the
  // text is read again.
  await act(async () =>
    useProjectStore.setState({ activeProject: { ...series, activeEpisodeId: 'ep-001' } }),
  );
  // Both titles begin with these words, so this rules out the name of either episode.
  expect(page.container.textContent).not.toContain('Title of');
  await page.close();
});

// The message passes through formatSuspendPayloadText before it is drawn, so this also shows that
// the marks survive that step.
test('a question is shown as the Markdown that it is', async () => {
  installTestBridge();
  const ids = { projectId: 'p', stageId: 'topic', streamId: 's', runId: 'r', toolCallId: 'c' };
  useChatSessionStore.setState({
    pendingSupervisorSuspend: { ...ids, toolName: 'ask', suspendPayload: { message: 'Who is **Ruth**?' } },
    interactionGate: { active: true, kind: 'supervisor_suspend' },
  });
  const page = await renderForTest(<InteractionBar />);
  expect(page.container.querySelector('strong')?.textContent).toBe('Ruth');
  await page.close();
});

// Follows one request through the whole bar: the summary with the asking agent, the new length,
// the added media and the changed caption.
test('whoever is asked about a film reads who asks, and what becomes of it', async () => {
  setUiLanguage('zh');
  installTestBridge();
  const ids = { projectId: 'p', stageId: 'topic', streamId: 's', runId: 'r', toolCallId: 'c' };
  // Each value has its line below: 12 and 10 give the two lengths, second 63 becomes 1:03, and the
  // two voices become one sign with ×2.
  const film = {
    before: 12,
    after: 10,
    captions: [{ at: 63, before: 'Still their.', after: 'Still there.' }],
    added: ['voice' as const, 'voice' as const],
  };
  // setState merges, so the suspended question of the tests before is still in the store. The kind
  // of the gate alone decides that the tool is shown.
  useChatSessionStore.setState({
    pendingApprovals: {
      topic: {
        ...ids,
        toolName: 'zeravuraru_edit',
        args: '{"action":"write"}',
        askedBy: 'videoEditor',
        film,
      },
    },
    interactionGate: { active: true, kind: 'tool_approval' },
  });
  const page = await renderForTest(<InteractionBar />);
  const { textContent } = page.container;
  // textContent joins neighbouring elements without a space, hence the old and the new caption run
  // together.
  for (const told of [
    '剪辑师 · 确认工具：剪辑影片',
    '12 秒 → 10 秒',
    '加入：旁白 ×2',
    '1:03Still their.Still there.',
  ]) {
    expect(textContent).toContain(told);
  }
  await page.close();
});
