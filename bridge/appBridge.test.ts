/*
 * Checks the bridge against a transport made of arrays and sets, without a window or a main
 * process. Requests are compared by the exact channel and arguments that reach the transport,
 * events by what the listeners hear. The last test calls the members through the fixture and looks
 * for a channel used twice.
 */
import { expect, test } from 'vitest';
import { createAppBridge } from './appBridge';
import { channelsOfTheBridge } from './fixtures';

function openBridge() {
  const sent: unknown[][] = [];
  const listeners = new Set<{ channel: string; listener: (payload: unknown) => void }>();
  const bridge = createAppBridge({
    platform: 'linux',
    // Keeps the channel and its arguments as one array, so a request without payload has length
    // one and differs from one that sends `undefined`.
    request: async (...request) => void sent.push(request),
    on(channel, listener) {
      // A fresh object for each subscription: the same listener added twice makes two entries, and
      // ending one leaves the other.
      const entry = { channel, listener };
      listeners.add(entry);
      return () => listeners.delete(entry);
    },
    getPathForFile: () => '',
  });
  const emit = (channel: string, payload: unknown) => {
    // Goes through a copy, so a listener may subscribe or unsubscribe while it is called.
    for (const entry of [...listeners]) if (entry.channel === channel) entry.listener(payload);
  };
  return { bridge, sent, emit };
}

// biome-ignore lint/suspicious/noExplicitAny: the calls are as loose as a page's
type Loose = any;

// Each row holds the end of the test's name, the call, and the one request expected from it,
// channel first.
test.each<[string, (bridge: Loose) => unknown, unknown[]]>([
  [
    'passes one value on',
    (b) => b.project.open({ projectId: 'a' }, 'extra'),
    ['project:open', { projectId: 'a' }],
  ],
  ['sends nothing for nothing', (b) => b.effectPackCatalog.list(), ['effectPackCatalog:list']],
  ['sends an empty record', (b) => b.project.list(), ['project:list', {}]],
  ['ignores what a click hands over', (b) => b.tools.openAsrTool({ type: 'click' }), ['tools:openAsrTool']],
  ['sends two values', (b) => b.workflow.getStepOutput('p', 's'), ['workflow:getStepOutput', 'p', 's']],
  [
    'wraps an address',
    (b) => b.account.openExternal('https://a.b'),
    ['account:openExternal', { url: 'https://a.b' }],
  ],
  ['joins by a dot', (b) => b.quorvel.cancelEnhance({ id: 1 }), ['quorvel.cancelEnhance', { id: 1 }]],
  ['answers an approval', (b) => b.chat.respondToApproval({}), ['chat:toolApprovalResponse', {}]],
])('a request member %s', async (_, call, expected) => {
  const { bridge, sent } = openBridge();
  await call(bridge);
  expect(sent).toEqual([expected]);
});

test('each subscription ends by itself, and file changes are told by their scopes', () => {
  const { bridge, emit } = openBridge();
  const heard: unknown[] = [];
  const listener = (payload: unknown) => heard.push(payload);
  const stop = bridge.video.onQueueUpdated(listener);
  bridge.video.onQueueUpdated(listener);
  emit('video:onQueueUpdated', 1);
  stop();
  stop();
  emit('video:onQueueUpdated', 2);
  // Both subscriptions hear 1; stopping the first one twice must not end the second, which alone
  // hears 2.
  expect(heard).toEqual([1, 1, 2]);

  const changes: string[] = [];
  bridge.file.onFileChanged(['canvas'], () => changes.push('canvas'));
  bridge.file.onFileChanged('all', () => changes.push('all'));
  emit('file:watcher:changed', { projectId: 'p', scopes: ['tree'] });
  emit('file:watcher:changed', { projectId: 'p', scopes: ['canvas', 'tree'] });
  // The "tree" event reaches only "all"; the one with "canvas" and "tree" reaches both, once each.
  expect(changes).toEqual(['all', 'canvas', 'all']);
});

test('no channel has two members', () => {
  const { asked, heard } = channelsOfTheBridge();
  const used = [...asked, ...heard];
  // Keeps an entry whose first occurrence lies earlier, so a failure names the doubled channels.
  expect(used.filter((channel, at) => used.indexOf(channel) !== at)).toEqual([]);
  expect(openBridge().bridge.platform).toBe('linux');
});
