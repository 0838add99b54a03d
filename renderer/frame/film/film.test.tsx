// @vitest-environment happy-dom
import { readFileSync } from 'node:fs';
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../../bridge';
import type { Place } from '../../../common/project';
import type { MediaTaskItem } from '../../../common/tasks';
import { installTestBridge } from '../../installTestBridge';
import { setUiLanguage } from '../../language';
import { renderForTest } from '../../renderForTest';
import { useChatSessionStore, useMediaTaskStore } from '../../stores';
import { NextStep } from './NextStep';

const place: Place = { scope: 'single', projectId: 'p' };
const template = readFileSync('resources/composition-template/index.html', 'utf8');

let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;

/** The project's folder holds this page, and perhaps a film; both with the second in which they were written. */
function lay(page: string, cutAt: number, filmAt?: number) {
  const entry = (name: string, second: number) => ({
    name,
    path: `/p/${name}`,
    isDirectory: false,
    size: 1,
    createdAt: '',
    updatedAt: `2027-01-01T00:00:0${second}Z`,
  });
  bridge.answer({
    'file:resolvePath': ipcOk({ path: '/p' }),
    'file:readFile': ipcOk({ path: '/p/index.html', content: page }),
    'file:readDir': ({ projectId }) => {
      const films = filmAt === undefined ? [] : [entry('final.mp4', filmAt)];
      return ipcOk({ entries: projectId ? films : [entry('index.html', cutAt)] });
    },
  });
}

beforeEach(() => {
  setUiLanguage('en');
  bridge = installTestBridge();
  useMediaTaskStore.setState({ tasks: [], historyTasks: [] });
  useChatSessionStore.setState({ orchestratorMessages: [] });
});
afterEach(() => shown.close());

test.each<[string, Parameters<typeof lay>, string]>([
  ['nothing is cut', [template, 1], 'No workflow running'],
  ['a cut waits', ['<video>', 1], 'The cut is readyRender film'],
  ['the film shows the cut', ['<video>', 1, 2], 'The film is readyPreview'],
  ['the cut has changed since', ['<video>', 3, 2], 'The cut is readyRender film'],
])('the next step is named by its button when %s', async (_, files, text) => {
  lay(...files);
  shown = await renderForTest(<NextStep place={place} />, '/project/p');
  expect(shown.container.textContent).toContain(text);
});

/** Tells of a finished canvas. */
function reply(timestamp: string, episodeId?: string) {
  const canvas = { agentId: 'assetGraphBuilder', status: 'complete', stepIndex: 5, episodeId };
  const parts = [{ type: 'phase-milestone' as const, content: JSON.stringify(canvas) }];
  return { id: timestamp, role: 'assistant' as const, content: '', timestamp, parts };
}

test.each([
  ['ep-001', 'Next: Start generating'],
  ['ep-002', 'No workflow running'],
])('only the first episode is planned, and %s is open', async (episodeId, text) => {
  lay(template, 1);
  useChatSessionStore.setState({ orchestratorMessages: [reply('2027-01-01T00:00:05Z', 'ep-001')] });
  shown = await renderForTest(
    <NextStep place={{ scope: 'episode', projectId: 'p', episodeId }} />,
    '/project/p',
  );
  expect(shown.container.textContent).toContain(text);
});

test('after a new plan its media come first, whatever film there is', async () => {
  lay('<video>', 1, 2);
  useChatSessionStore.setState({ orchestratorMessages: [reply('2027-01-01T00:00:00Z')] });
  shown = await renderForTest(<NextStep place={place} />, '/project/p/canvas');
  expect(shown.container.textContent).toContain('The film is ready');
  await act(async () =>
    useChatSessionStore.setState({ orchestratorMessages: [reply('2027-01-01T00:00:05Z')] }),
  );
  expect(shown.container.textContent).toContain('Next: Start generatingView conversation');
});

test('music made after the cut gets in by a word in the talk, and what is being typed there stays', async () => {
  lay('<video>', 1, 2);
  const song = {
    nodeId: 'n',
    status: 'completed',
    projectId: 'p',
    request: {},
    updatedAt: Date.parse('2027-02-01'),
  };
  useMediaTaskStore.setState({ historyTasks: [song as unknown as MediaTaskItem] });
  const sendOrchestratorMessage = vi.fn(async () => {
    sent = useChatSessionStore.getState().draftInput;
  });
  let sent = '';
  useChatSessionStore.setState({ draftInput: 'Half a', sendOrchestratorMessage });
  shown = await renderForTest(<NextStep place={place} />, '/project/p/canvas');
  await shown.click(shown.button('Start editing'));
  expect([sent, useChatSessionStore.getState().draftInput, shown.path()]).toEqual([
    'Start editing',
    'Half a',
    '/project/p',
  ]);
});

test('a film that is being rendered tells how far it is, and is not offered twice', async () => {
  lay('<video>', 1);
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
  expect(shown.container.querySelector('button')).toBeNull();
});
