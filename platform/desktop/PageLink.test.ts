import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { Ipc, type Requester } from './Ipc';
import { PageLink } from './PageLink';
import { createCodec } from './page/createCodec';

test('the last words of a page are heard even when nobody waits for them any more', async () => {
  vi.useFakeTimers();
  const { encode } = createCodec();
  const saved: unknown[] = [];
  const ipc = new Ipc();
  ipc.handle('save', (_, text) => saved.push(text));
  const link = new PageLink(ipc, {} as Requester, {});
  const socket = new EventEmitter();
  link.connect('visit', socket as WebSocket);
  socket.emit('message', Buffer.from(encode([0, '~leaving', 1, 2]) as string), false);
  socket.emit('close');

  const silent = vi.fn();
  const silence = link.silence().then(silent);
  const post = (id: number, text: string) =>
    link.receivePost('visit', Buffer.from(encode([id, 'save', text]) as string));
  post(1, 'in time');
  await vi.advanceTimersByTimeAsync(5000);
  expect(silent).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(5000);
  await silence;
  post(2, 'late');
  expect(saved).toEqual(['in time', 'late']);
  await link.silence();
  vi.useRealTimers();
});
