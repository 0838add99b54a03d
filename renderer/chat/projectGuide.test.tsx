// @vitest-environment happy-dom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ipcOk } from '../../bridge';
import {
  buildCompleteMilestone,
  type ChatMessage,
  type StageApprovalRequest,
  toMilestonePart,
} from '../../common/chat';
import type { ProjectRecord } from '../../common/project';
import { installTestBridge } from '../installTestBridge';
import { setUiLanguage } from '../language';
import { playRun, readRecordedRun } from '../recordedRuns';
import { renderForTest } from '../renderForTest';
import { useChatSessionStore, useProjectStore } from '../stores';
import { ProjectGuide } from '.';

/**
 * Serves the deletion test below as the content of a reply that leads on to further work.
 */
const canvas = buildCompleteMilestone('assetGraphBuilder');
const project = { id: 'p', topic: 'Sea', projectType: 'general' } as ProjectRecord;
const chat = () => useChatSessionStore.getState();
let bridge: ReturnType<typeof installTestBridge>;
let shown: Awaited<ReturnType<typeof renderForTest>>;
/**
 * Stands for the history on disk. The bridge's answer reads this variable at the time of the call,
 * so a test can assign another list and open the project again.
 */
let stored: ChatMessage[];

// The bridge has to stand before `initForProject`, which asks it for the history, and the project
// has to be open before the guide is drawn.
beforeEach(async () => {
  setUiLanguage('en');
  localStorage.clear();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  stored = [];
  bridge = installTestBridge({
    'capabilities:list': ipcOk({ skillDocs: { builtin: [], user: [] }, tools: [], agents: [] }),
    'chat:getProjectHistories': () => ipcOk({ histories: { topic: stored } }),
    'chat:getHistorySince': ipcOk([]),
    'chat:syncProjectRunState': ipcOk(null),
    'chat:enqueueOrchestratorRun': ({ projectId, streamId }) => ipcOk({ projectId, streamId, queued: false }),
    'project:update': ({ updates }) => ipcOk({ ...project, ...updates }),
    'workflow:getRuns': { runs: [] },
  });
  useProjectStore.setState({ activeProject: project });
  await chat().initForProject('p');
  shown = await renderForTest(<ProjectGuide />, '/project/p');
});
afterEach(async () => {
  // The stores live as long as the module, so a draft left here would stand in the composer of the
  // next test.
  await act(async () => chat().setDraftInput(''));
  await shown.close();
  chat().detachSession();
});

const box = () => document.querySelector<HTMLTextAreaElement>('.composer__text')!;
/**
 * The event has to bubble, because React listens at the root and not at the box, and has to be
 * cancelable for `preventDefault` to have an effect.
 */
const press = (key: string, more: KeyboardEventInit = {}) =>
  act(async () => {
    box().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }));
  });
/**
 * Gives what the latest request on a channel carried, or undefined when there was none; earlier
 * requests on the same channel are passed over.
 */
const asked = (channel: string) => bridge.asked.findLast(([name]) => name === channel)?.[1];

test('an agent is mentioned by a few letters; keys that belong to an input method are left to it', async () => {
  await shown.type(box(), 'Cut it, @sto');
  // While an input method composes, Enter confirms its own text, so the open suggestion must not
  // be taken.
  await press('Enter', { isComposing: true });
  expect(box().value).toBe('Cut it, @sto');
  await press('Enter');
  expect(box().value).toBe('Cut it, @storyboard-master ');

  // Neither a plain Enter nor Ctrl+Enter during composition may send. Both are tried before the
  // one press that does, so that the missing request proves something.
  await press('Enter');
  await press('Enter', { ctrlKey: true, isComposing: true });
  expect(asked('chat:enqueueOrchestratorRun')).toBeUndefined();
  await press('Enter', { ctrlKey: true });
  // The blank that completing the mention left at the end is gone from the message, and the agent
  // is named by its id besides the text.
  expect(asked('chat:enqueueOrchestratorRun')).toMatchObject({
    message: 'Cut it, @storyboard-master',
    mentionedAgentIds: ['storyboard-master'],
  });

  // The next message can be written while the answer comes, and goes out when it has come.
  await shown.type(box(), 'And louder');
  // No end of the first run has been played, so this press must leave the text in the box instead
  // of losing it.
  await press('Enter', { ctrlKey: true });
  expect(box().value).toBe('And louder');
});

test('a failed reply is asked for again in its own place', async () => {
  await shown.type(box(), '怎么做广告？');
  await press('Enter', { ctrlKey: true });
  // The recording is fitted to the request that was just sent, so it can only be read after the
  // message has gone out.
  const run = readRecordedRun('failed-run', asked('chat:enqueueOrchestratorRun') as never);
  await act(async () => void playRun(run, bridge)());
  await shown.click(shown.button('Retry'));
  // Asking again must not repeat the question: one user message stays, and the error of the failed
  // run disappears.
  expect(document.querySelectorAll('.chat-message--user')).toHaveLength(1);
  expect(document.body.textContent).not.toContain('Network error');
});

test('with a wish in the box, asking for changes is the main answer; approving by itself answers what waits', async () => {
  bridge.answer({ 'chat:stageApprovalResponse': { success: true } });
  // This goes into the composer, not into the bar that asks for approval. It must not count as a
  // wish for changes, so `Approve` is still the main button below.
  await shown.type(box(), 'a thought');
  const request = {
    projectId: 'p',
    stageId: 'research',
    stepId: '2-research',
    streamId: 's',
    runId: 'r',
    fileName: 'research.md',
    preview: 'Found',
    previewFormat: 'markdown',
  } as StageApprovalRequest;
  await act(async () => bridge.send('chat:stageApprovalRequest', request));
  // Looked up anew at each call, since the main button changes with what is typed.
  const main = () => document.querySelector('.interaction-bar .tl-button--primary')?.textContent;
  expect([main(), shown.button('Request changes').disabled]).toEqual(['Approve', true]);
  await shown.type(document.querySelector('.interaction-bar textarea')!, 'More waves');
  expect(main()).toBe('Request changes');

  await act(async () => useProjectStore.getState().setProjectAutoApprove('p', true));
  // Another `runId` tells this request from the first one, so the answer checked below can only
  // belong to the one that came after automatic approval was switched on.
  await act(async () => bridge.send('chat:stageApprovalRequest', { ...request, runId: 'later' }));
  expect(asked('chat:stageApprovalResponse')).toMatchObject({ runId: 'later', action: 'approve' });
});

/**
 * Builds a stored message. `more` is spread last, so it can replace the defaults, such as the
 * assistant's role.
 */
const said = (id: string, sortOrder: number, more: Partial<ChatMessage>): ChatMessage => ({
  ...{ id, sortOrder, role: 'assistant', content: '', timestamp: '2026-01-01T00:00:00.000Z' },
  ...{ workflowAgentId: 'orchestrator', ...more },
});
const reopen = (...messages: ChatMessage[]) =>
  act(async () => {
    // The list has to be replaced before `initForProject` asks for it; detaching first lets go of
    // the session that the setup opened.
    stored = messages;
    chat().detachSession();
    await chat().initForProject('p');
  });

test('a reply can be asked for again when the memory was condensed after it', async () => {
  const activatedAt = '2026-01-01T00:00:00.000Z';
  const counts = { messagesActivated: 3, tokensActivated: 9, observationTokens: 1 };
  const content = JSON.stringify({ operationType: 'observation', ...counts, activatedAt });
  // The notice comes after the broken reply, which is therefore no longer the last message, and
  // `Retry` must be offered all the same.
  await reopen(
    said('q', 0, { role: 'user', content: 'Film' }),
    said('a', 1, { parts: [{ type: 'error', content: 'Broken' }] }),
    said('n', 2, { parts: [{ type: 'context-memory-notice', content }] }),
  );
  expect(document.querySelectorAll('.memory-notice')).toHaveLength(1);
  expect(shown.button('Retry')).toBeTruthy();
});

// The number picks the message to delete: 0 is the user's own, 1 the reply. The last column is a
// piece of the warning that the dialog must show.
test.each([
  ['whose work waits for an answer', { workflowRunId: 'r' }, 0, 'stops at once'],
  ['that leads on to the media', { parts: [toMilestonePart(canvas)] }, 1, 'with its buttons'],
])('a message %s is deleted only after a question', async (_, reply, at, warning) => {
  bridge.answer({ 'chat:deleteMessage': ({ projectId, messageId }) => ipcOk({ projectId, messageId }) });
  const ids = [`own-${at}`, `reply-${at}`] as const;
  await reopen(
    said(ids[0], 0, { role: 'user', content: 'Film' }),
    said(ids[1], 1, { content: 'Well', ...reply }),
  );
  const request = { projectId: 'p', stageId: 'topic', streamId: 's', runId: 'r', toolCallId: 'c' };
  if (at === 0) {
    // Carries the run id `r`, the same as the reply's `workflowRunId`, which makes that reply the
    // one whose work is waiting.
    const question = { ...request, toolName: 'confirm_creative_choices', suspendPayload: {} };
    await act(async () => bridge.send('chat:supervisorSuspendRequest', question));
  }
  await shown.click(document.querySelectorAll<HTMLElement>('.chat-message [aria-label="Delete"]')[at]!);
  // The click alone may only open the dialog; the request goes out after the red button in it is
  // pressed.
  expect(asked('chat:deleteMessage')).toBeUndefined();
  expect(document.querySelector('[role="dialog"]')?.textContent).toContain(warning);
  await shown.click(document.querySelector<HTMLElement>('[role="dialog"] .tl-button--danger')!);
  expect(asked('chat:deleteMessage')).toMatchObject({ messageId: ids[at] });
});

test('a message that is taken back stands in the composer, without its list of files', async () => {
  // The list of files is part of the stored text, so the composer has to cut it off: only `Look`
  // may come back.
  const text = 'Look\n\nAttached project files:\n1. a.png (image)\n   path: /a.png';
  stored = [{ id: 'm', role: 'user', content: text, timestamp: '2026-01-01T00:00:00.000Z', sortOrder: 0 }];
  await act(async () => {
    chat().detachSession();
    await chat().initForProject('p');
  });
  const revert = async () => {
    await shown.click(shown.button('Revert'));
    await shown.click(document.querySelector<HTMLElement>('[role="dialog"] .tl-button--danger')!);
  };
  // The bridge has no answer for `chat:revert` yet, so the first attempt fails and the dialog has
  // to stay open and say so.
  await revert();
  expect(document.querySelector('[role="dialog"] [role="alert"]')?.textContent).toContain(
    'Nothing was reverted',
  );
  await shown.click(shown.button('Cancel'));

  bridge.answer({
    'chat:revert': ({ projectId, messageId }) => {
      // Empties the history as a real revert of the first message would, so that a later read does
      // not bring it back.
      stored = [];
      return ipcOk({ projectId, messageId });
    },
  });
  await revert();
  expect(asked('chat:revert')).toMatchObject({ messageId: 'm', scope: 'all' });
  expect(box().value).toBe('Look');
});

test.each([
  ['a picture that cannot be stored', 'a.png', 'image/png', 'disk full'],
  ['a file that is no picture', 'budget.xlsx', 'application/vnd.ms-excel', 'budget.xlsx'],
])('%s is told at the composer when it is pasted', async (_, name, type, told) => {
  // Only the picture's case expects this error; the other file has to be named in the notice
  // instead.
  bridge.answer({ 'asset:upload': { success: false, error: 'disk full' } });
  const getAsFile = () => new File(['x'], name, { type });
  // A plain event is given just those parts of `clipboardData` that a pasted file needs: no text,
  // and one item that hands out the file.
  const paste = Object.assign(new Event('paste', { bubbles: true, cancelable: true }), {
    clipboardData: { getData: () => '', items: [{ kind: 'file', type, getAsFile }] },
  });
  await act(async () => void box().dispatchEvent(paste));
  // The notice may appear only after the paste handler's own asynchronous work, which `act` does
  // not wait for here.
  await vi.waitFor(() => expect(document.querySelector('[role="alert"]')?.textContent).toContain(told));
});
