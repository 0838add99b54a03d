/*
 * These tests drive PageLink without a browser: a bare EventEmitter stands for the socket, and
 * frames made by the codec go in as socket messages, posts or words. They check that each numbered
 * request is carried out once whichever way it comes, and that silence() waits for announced
 * requests and the work they start. Two tests share leavePage, which brings a link to the point
 * where the socket has ended with requests 1 and 2 still owed.
 */
import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import type { WebSocket } from 'ws';
import { Ipc, type Requester } from './Ipc';
import { PageLink } from './PageLink';
import { createCodec } from './page/createCodec';

const { encode, decode } = createCodec();

/** The link of a page that has just gone and still has two texts to save. */
function leavePage(save: (text: unknown) => unknown) {
  const ipc = new Ipc();
  ipc.handle('save', (_, text) => save(text));
  const link = new PageLink(ipc, {} as Requester, {});
  const socket = new EventEmitter();
  // The visit must be known first: posts and words for an unknown visit are dropped.
  link.connect('visit', socket as WebSocket);
  socket.emit('message', Buffer.from(encode([0, '~leaving', 1, 2]) as string), false);
  socket.emit('close');
  const post = (id: number, text: string) =>
    link.receivePost('visit', Buffer.from(encode([id, 'save', text]) as string));
  return { link, post };
}

test('a page is gone when what it saved last is saved, not only heard of', async () => {
  const writes: (() => void)[] = [];
  const { link, post } = leavePage(() => new Promise<void>((written) => writes.push(written)));
  const silent = vi.fn();
  const silence = link.silence().then(silent);
  post(1, 'a');
  post(2, 'b');
  await vi.waitFor(() => expect(writes).toHaveLength(2));
  writes[1]!();
  // Lets the callbacks of the finished save run. The other save is then still among the last
  // works, so silence must hold although nothing is owed.
  await new Promise(setImmediate);
  expect(silent).not.toHaveBeenCalled();
  writes[0]!();
  await silence;
});

test('the last words of a page are heard even when nobody waits for them any more', async () => {
  vi.useFakeTimers();
  const saved: unknown[] = [];
  const { link, post } = leavePage((text) => saved.push(text));
  const silent = vi.fn();
  const silence = link.silence().then(silent);
  post(1, 'in time');
  await vi.advanceTimersByTimeAsync(5000);
  expect(silent).not.toHaveBeenCalled();
  // Request 2 never came, so only the limit of 10 seconds ends the wait.
  await vi.advanceTimersByTimeAsync(5000);
  await silence;
  post(2, 'late');
  expect(saved).toEqual(['in time', 'late']);
  await link.silence();
  vi.useRealTimers();
});

test('what a page says last is heard once, also after the end of a socket that could not announce it', () => {
  const save = vi.fn();
  const ipc = new Ipc();
  ipc.handle('save', (_, text) => save(text));
  const link = new PageLink(ipc, {} as Requester, {});
  const socket = new EventEmitter();
  link.connect('visit', socket as WebSocket);
  socket.emit('close');
  const frame = encode([1, 'save', 'a b']) as string;
  // Only the first space separates the visit from the frame, so the one in "a b" must survive.
  link.receiveWords(`visit ${frame}`);
  link.receivePost('visit', Buffer.from(frame));
  expect(save.mock.calls).toEqual([['a b']]);
});

test('words of a page that stays are answered, also when they come after its next request', async () => {
  const ipc = new Ipc();
  ipc.handle('save', (_, text) => `${text} saved`);
  const link = new PageLink(ipc, {} as Requester, {});
  // With neither readyState nor OPEN on this stub, the link compares undefined with undefined and
  // sends.
  const socket = Object.assign(new EventEmitter(), { send: vi.fn() });
  link.connect('visit', socket as unknown as WebSocket);
  socket.emit('message', Buffer.from(encode([2, 'save', 'b']) as string), false);
  // Request 2 alone leaves heardUpTo at 0. The first 1 lifts it to 2, so the repeated 1 is
  // dropped.
  for (let time = 0; time < 2; time++) link.receiveWords(`visit ${encode([1, 'save', 'a'])}`);
  await vi.waitFor(() => expect(socket.send).toHaveBeenCalledTimes(2));
  const answers = socket.send.mock.calls.map(([frame]) => decode(frame));
  expect(answers).toEqual([
    ['answer', 2, 'b saved'],
    ['answer', 1, 'a saved'],
  ]);
});

test('a frame that nobody can read ends its socket, so that the page connects anew', () => {
  const link = new PageLink(new Ipc(), {} as Requester, {});
  const socket = Object.assign(new EventEmitter(), { close: vi.fn() });
  link.connect('visit', socket as unknown as WebSocket);
  socket.emit('message', Buffer.from('0[1, "save", '), false);
  expect(socket.close).toHaveBeenCalledOnce();
});
