/*
 * Runs an HTTP proxy for tests on a free local port and records what is asked of it. Plain
 * requests are checked by refuse and passed by forward to the service listed for their host. A
 * CONNECT is checked the same way, then joined to a second, encrypted server here, which decrypts
 * the traffic and hands it to the same forward. Requests inside a tunnel therefore do not appear
 * in the list; only their CONNECT does.
 */
import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import { createServer as createTlsServer } from 'node:https';
import { type AddressInfo, connect, type Server } from 'node:net';
import { certificate } from './certificate';

interface ProxyOptions {
  /** The services on this machine that stand behind each name, encrypted or not. Other names are unknown here. */
  hosts?: Record<string, string>;
  /** "name:password" */
  login?: string;
  /** The status for all that is asked. */
  refusal?: number;
}

const portOf = (server: Server) => (server.address() as AddressInfo).port;
const listen = (server: Server) => new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));

/** The proxy of an office, or that of a program on this machine. */
export async function startProxy({ hosts = {}, login, refusal }: ProxyOptions = {}) {
  /** "GET http://pages.test/a", "CONNECT pages.test:443" */
  const asked: string[] = [];
  const authorization = login && `Basic ${Buffer.from(login).toString('base64')}`;
  // Records before it decides, so refused requests are listed too. A wrong login gives 407 even
  // when a refusal is set; undefined means go ahead.
  const refuse = ({ method, url, headers }: IncomingMessage, name: string) => {
    asked.push(`${method} ${url}`);
    if (authorization && headers['proxy-authorization'] !== authorization) return 407;
    return refusal ?? (hosts[name] ? undefined : 502);
  };
  const forward = (incoming: IncomingMessage, response: ServerResponse, { host, pathname, search }: URL) => {
    const { method, headers } = incoming;
    // Only path and query move to the service: /a?b=1 for pages.test, mapped to port 4000 here,
    // becomes /a?b=1 on port 4000. The headers still carry the original host.
    const service = new URL(pathname + search, hosts[host]);
    const outgoing = request(service, { method, headers }, (answer) => {
      response.writeHead(answer.statusCode!, answer.headers);
      answer.pipe(response);
    });
    outgoing.on('error', () => response.destroy());
    response.on('close', () => outgoing.destroy());
    incoming.pipe(outgoing);
  };

  const encrypted = createTlsServer(certificate, (incoming, response) =>
    forward(incoming, response, new URL(incoming.url!, `https://${incoming.headers.host}`)),
  );
  const proxy = createServer((incoming, response) => {
    const url = new URL(incoming.url!);
    const status = refuse(incoming, url.host);
    if (status) response.writeHead(status).end();
    else forward(incoming, response, url);
  });
  proxy.on('connect', (incoming, socket) => {
    // A CONNECT names its port, so :443 is cut off to match the same key in hosts as a plain
    // request.
    const status = refuse(incoming, incoming.url!.replace(/:443$/, ''));
    if (status) return void socket.end(`HTTP/1.1 ${status} No\r\n\r\n`);
    const tunnel = connect(portOf(encrypted), '127.0.0.1');
    socket.write('HTTP/1.1 200 Connected\r\n\r\n');
    socket.pipe(tunnel).pipe(socket);
    for (const end of [socket, tunnel]) end.on('error', () => [socket, tunnel].map((one) => one.destroy()));
  });
  // Both must listen before portOf is called, since a server has no address until then.
  await Promise.all([listen(encrypted), listen(proxy)]);
  return {
    asked,
    host: `127.0.0.1:${portOf(proxy)}`,
    stop() {
      for (const server of [proxy, encrypted]) {
        server.closeAllConnections();
        server.close();
      }
    },
  };
}
