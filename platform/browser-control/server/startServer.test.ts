/*
 * Starts one real server and talks to it as its clients do, over HTTP and WebSocket. The table
 * checks which status a path, token and origin lead to. The last test plays the extension with
 * link, which goes through the mutual proof of the token, and then answers requests by hand. Its
 * steps build on each other: the server is first without a browser, then linked, then cut off.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { EXTENSION_ID, prove, type ToExtension, WRONG_TOKEN } from '../protocol';
import { type RunningServer, startServer } from './startServer';

const token = 'secret';
const extension = `chrome-extension://${EXTENSION_ID}`;
/**
 * Shared by the tests below. Port 0 lets the system choose, so addresses have to be built from
 * server.port.
 */
let server: RunningServer;
beforeAll(async () => {
  server = await startServer({ port: 0, token });
});
afterAll(() => server.stop());

test.each([
  ['/ping', {}, 200],
  ['/mcp', {}, 401],
  ['/mcp', { Authorization: 'Bearer other' }, 401],
  [`/mcp?token=${token}`, {}, 401],
  ['/browser', {}, 401],
  // A page that the user has open, even if it knew the token.
  ['/mcp', { Authorization: `Bearer ${token}`, Origin: 'https://example.com' }, 403],
  ['/ping', { Origin: 'https://example.com' }, 403],
])('%s with %j is answered by %i', async (path, headers, status) => {
  const response = await fetch(`http://127.0.0.1:${server.port}${path}`, { headers: headers as HeadersInit });
  expect(response.status).toBe(status);
  // Only the status matters; cancelling the unread body lets go of the connection.
  await response.body?.cancel();
});

/** An extension that knows some token: answers how it was sent away, or the browser it plays. */
function link(known: string, origin = extension): Promise<number | WebSocket> {
  const socket = new WebSocket(`ws://127.0.0.1:${server.port}/extension`, { origin });
  const challenge = 'mine';
  // Kept from the first message, since the server's proof, which comes later, covers both
  // challenges.
  let theirs = '';
  return new Promise((resolve) => {
    // A refused upgrade reaches the client as an error, so this stands for a refusal over HTTP.
    // The close event that follows changes nothing, as a promise settles once.
    socket.on('error', () => resolve(403));
    // Passes on the close code, which is how a wrong token shows.
    socket.on('close', resolve);
    socket.on('message', async (data) => {
      const message: ToExtension = JSON.parse(data.toString());
      if ('challenge' in message) {
        theirs = message.challenge;
        const proof = await prove(known, 'extension', { server: theirs, extension: challenge });
        socket.send(JSON.stringify({ proof, challenge }));
      } else if ('proof' in message) {
        // The other way round it is shown as well: another program could listen at this port.
        expect(message.proof).toBe(await prove(token, 'server', { server: theirs, extension: challenge }));
        resolve(socket);
      }
    });
  });
}

test('only the extension gets in, with the right token, and what it leaves unanswered fails', async () => {
  expect(await link(token, 'https://example.com')).toBe(403);
  expect(await link('other')).toBe(WRONG_TOKEN);
  await expect(server.browser.ask('listTabs', undefined)).rejects.toThrow('not connected');

  const isLinked = async () => {
    const headers = { Authorization: `Bearer ${token}` };
    return (await fetch(`http://127.0.0.1:${server.port}/browser`, { headers })).json();
  };
  expect(await isLinked()).toEqual({ isLinked: false });
  const browser = (await link(token)) as WebSocket;
  expect(await isLinked()).toEqual({ isLinked: true });
  // Listens before the question is asked, so that its message cannot slip by.
  const asked = new Promise<string>((tell) => browser.once('message', (data) => tell(data.toString())));
  const answer = server.browser.ask('listTabs', undefined);
  const { id } = JSON.parse(await asked);
  // Neither unreadable text nor an answer with a foreign id may settle the question or break the
  // link; only the third message counts.
  browser.send('nonsense');
  browser.send(JSON.stringify({ id: id + 1, answer: 'somebody else’s' }));
  browser.send(JSON.stringify({ id, answer: [] }));
  expect(await answer).toEqual([]);
  // The expectation is attached before the connection closes, so the rejection finds a handler
  // when it comes.
  const lost = expect(server.browser.ask('listTabs', undefined)).rejects.toThrow('closed the connection');
  browser.close();
  await lost;
});
