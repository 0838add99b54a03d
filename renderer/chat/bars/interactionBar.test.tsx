// @vitest-environment happy-dom
import { act } from 'react';
import { expect, test } from 'vitest';
import type { ProjectRecord } from '../../../common/project';
import { installTestBridge } from '../../installTestBridge';
import { renderForTest } from '../../renderForTest';
import { useChatSessionStore, useProjectStore } from '../../stores';
import { InteractionBar } from './InteractionBar';

test('a question names its episode while another one is open', async () => {
  installTestBridge();
  const episodes = ['ep-001', 'ep-002'].map((id) => ({ id, title: `Title of ${id}` }));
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
  await act(async () =>
    useProjectStore.setState({ activeProject: { ...series, activeEpisodeId: 'ep-001' } }),
  );
  expect(page.container.textContent).not.toContain('Title of');
  await page.close();
});
