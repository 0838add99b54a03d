import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';

/** A live room: sends a little of the stream at a time, and never ends. */
export async function broadcast(stream: Buffer) {
  const piece = Math.ceil(stream.length / 40);
  const server = createServer(async (_, response) => {
    for (let sent = 0; !response.destroyed; sent += piece) {
      response.write(stream.subarray(sent, sent + piece));
      await new Promise((wait) => setTimeout(wait, 100));
    }
  });
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/live.flv`;
  return { url, close: () => void server.close().closeAllConnections() };
}
