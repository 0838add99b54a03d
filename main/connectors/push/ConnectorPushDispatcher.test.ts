/*
 * Checks who gets a notice when the platform refuses to let the bot write to one person. The
 * dispatcher works on the settings of a fresh home, with a sender that refuses anna and notes
 * every other chat it reaches. Each case sets the bindings, dispatches one notice and compares the
 * chats reached.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { type ConnectorPlatform, mergeConnectorSettings } from '../../../common/settings';
import { useFreshHome as beAtHome } from '../../../tests/projects';
import { updateSettings } from '../../settings';
import { type ConnectorOutboundMessage, MessageRefused } from '../ConnectorAdapter';
import type { ConnectorBinding } from '../ConnectorBindingStore';
import { ConnectorPushDispatcher } from './ConnectorPushDispatcher';

// Anna has never written to the bot, which may not write to her then; her chats can be reached.
const bind = (chatId: string, projectId: string, more: Partial<ConnectorBinding> = {}) =>
  ({
    platform: 'telegram',
    chatId,
    projectId,
    madeBy: 'anna',
    pushEnabled: true,
    ...more,
  }) as ConnectorBinding;
let bindings: ConnectorBinding[];
let read: string[];
/**
 * `listAll` reads the variable at each call, so a case can replace the bindings after the
 * dispatcher is made.
 */
const push = new ConnectorPushDispatcher({
  bindings: { listAll: () => bindings },
  listConnectedPlatforms: (): ConnectorPlatform[] => ['telegram'],
  async send({ chatId }: ConnectorOutboundMessage) {
    // Only `MessageRefused` leads to the search for another chat; a plain error would just be
    // logged.
    if (chatId === 'anna') throw new MessageRefused('Forbidden');
    read.push(chatId);
  },
});

beforeAll(async () => {
  beAtHome();
  vi.spyOn(console, 'warn').mockReturnValue();
  const connectors = mergeConnectorSettings({ allowlist: { telegram: ['anna', 'finn'], feishu: [] } });
  await updateSettings((settings) => ({ ...settings, connectors }));
});
beforeEach(() => {
  read = [];
});

// Bindings stand latest first, and the first one that fits is taken. In the last case anna's
// refusal leads nowhere further, because a notice with a project stays with its targets.
test.each([
  [
    'of no project, in the chat that she has bound last',
    undefined,
    [bind('new', 'b'), bind('old', 'a')],
    'finn new',
  ],
  [
    'of no project, where she wants notices',
    undefined,
    [bind('new', 'b', { pushEnabled: false }), bind('old', 'a')],
    'finn old',
  ],
  ['of no project, not in the chat of others', undefined, [bind('theirs', 'b', { madeBy: 'finn' })], 'finn'],
  ['of a project, in its own chat alone', 'a', [bind('new', 'b'), bind('old', 'a')], 'finn old'],
])('whom the bot cannot write to reads a notice %s', async (_, projectId, bound, readers) => {
  bindings = bound;
  await push.dispatch('scheduled_task_completed', { projectId, eventLabel: '定时任务完成', body: '早报' });
  // Sorted, because the sends run side by side and their order means nothing.
  expect(read.sort().join(' ')).toBe(readers);
});
