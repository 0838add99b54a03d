/*
 * Runs `McpClient` against real peers: HTTP servers on the loopback address that speak either the
 * event-stream or the streamable protocol, and child processes started from a program held in a
 * string. `listen` puts the tools of `createTools` behind a port, and `connectTo` builds a client
 * that is not yet connected and gathers its log records. Both register their cleanup in one shared
 * list, which is worked off after every test. A test therefore only connects, calls tools, breaks
 * something and looks at what the client reports.
 */
import { createServer, type Server as HttpServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as sleep } from 'node:timers/promises';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { SSEServerTransport } from '@modelcontextprotocol/sdk/server/sse.js';
import { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import { Agent, getGlobalDispatcher, setGlobalDispatcher } from 'undici';
import { afterEach, expect, test } from 'vitest';
import { McpClient, type McpLogRecord } from './client';

const ends: (() => Promise<unknown>)[] = [];
afterEach(async () => {
  // Last in, first out: a client is let go before the server it talks to is closed. `splice(0)`
  // also empties the list, so no cleanup runs again after the next test.
  for (const end of ends.splice(0).reverse()) await end();
});

const schema = { type: 'object', properties: { text: { type: 'string' } } } as const;

/** Two tools on two pages; "echo" answers its text, and an error for none; "other" never answers. */
function createTools(): Server {
  const server = new Server({ name: 'tools', version: '1' }, { capabilities: { tools: {}, logging: {} } });
  // A listing starts without a cursor and gets "other", then asks with '2' and gets "echo". That
  // page names '2' again, so a client that follows cursors blindly would never finish.
  server.setRequestHandler(ListToolsRequestSchema, async ({ params }) =>
    params?.cursor
      ? // Names its own page as the next one.
        { tools: [{ name: 'echo', description: 'Echoes', inputSchema: schema }], nextCursor: '2' }
      : { tools: [{ name: 'other', inputSchema: schema }], nextCursor: '2' },
  );
  // The notification goes out before the answer, so even a call that is never answered leaves a
  // log message.
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { sendNotification }) => {
    const data = `called ${params.name}`;
    await sendNotification({ method: 'notifications/message', params: { level: 'info', data } });
    if (params.name === 'other') await new Promise(() => {});
    const text = params.arguments?.text;
    return text ? { content: [{ type: 'text', text }] } : { isError: true, content: [] };
  });
  return server;
}

async function listen(protocol: 'sse' | 'http') {
  let away = false;
  const requests: IncomingMessage[] = [];
  const sessions = new Map<string, SSEServerTransport>();
  // One transport serves all requests here, whereas each GET in event-stream mode gets a transport
  // and a tool server of its own.
  const streamable = new StreamableHTTPServerTransport({ sessionIdGenerator: () => 'one' });
  if (protocol === 'http') await createTools().connect(streamable);
  const http = createServer(async (request, response) => {
    // Stands before the recording, so `requests` holds only what was really handled.
    if (away) return void response.destroy();
    requests.push(request);
    if (protocol === 'http') {
      // An event-stream client's opening GET ends up here too and is refused for want of a
      // session, which makes the client change over to the newer protocol.
      await streamable.handleRequest(request, response);
    } else if (request.method === 'GET') {
      const transport = new SSEServerTransport('/messages', response);
      sessions.set(transport.sessionId, transport);
      await createTools().connect(transport);
    } else {
      // The session id in the query leads a posted message back to the stream on which its answer
      // must go out. The base only makes the relative request URL parseable.
      const id = new URL(request.url ?? '', 'http://x').searchParams.get('sessionId') ?? '';
      const session = sessions.get(id);
      if (session) await session.handlePostMessage(request, response);
      else response.writeHead(404).end();
    }
  });
  // Port 0 lets the system pick a free one, so the URL can be built only after listening has
  // begun.
  await new Promise<void>((ready) => http.listen(0, '127.0.0.1', ready));
  ends.push(() => close(http));
  return {
    url: new URL(`http://127.0.0.1:${(http.address() as AddressInfo).port}/mcp`),
    requests,
    /** A closed server could lose its port to somebody else before it is back. */
    goAway() {
      // Set before the connections are cut, so that an attempt to reconnect at once is dropped as
      // well.
      away = true;
      http.closeAllConnections();
    },
    comeBack() {
      away = false;
    },
  };
}

async function close(http: HttpServer): Promise<void> {
  // `close` calls back only when no connection is left, and an open event stream would hold it up
  // for good.
  http.closeAllConnections();
  await new Promise((done) => http.close(done));
}

function connectTo(
  definition:
    | { url: URL; headers?: Record<string, string> }
    | { command: string; args: string[]; env?: Record<string, string> },
) {
  const logs: McpLogRecord[] = [];
  const client = new McpClient('test', { ...definition, log: (record) => logs.push(record) });
  ends.push(() => client.disconnect());
  return { client, logs };
}

test('an event-stream server gets its headers with every request, and may go and come back', async () => {
  const server = await listen('sse');
  const { client } = connectTo({ url: server.url, headers: { Authorization: 'Bearer secret' } });
  await client.connect();
  const tools = await client.tools();
  expect(Object.keys(tools)).toEqual(['other', 'echo']);
  expect(tools.echo).toMatchObject({ description: 'Echoes', inputSchema: schema });
  expect(await tools.echo?.execute?.({ text: 'Hi' }, {})).toEqual({
    content: [{ type: 'text', text: 'Hi' }],
  });
  expect(await tools.echo?.execute?.({}, {})).toEqual({ isError: true, content: [] });
  expect(server.requests.map(({ method }) => method)).toContain('GET');
  // A set with this single member proves that the GET and the POSTs all carried the header; one
  // request without it would add `undefined`.
  expect(new Set(server.requests.map(({ headers }) => headers.authorization))).toEqual(
    new Set(['Bearer secret']),
  );

  // Must listen before the server goes, since an end is told once and not repeated to later
  // listeners.
  const ended = new Promise<string>((tell) => client.onEnded(tell));
  expect(client.connected).toBe(true);
  server.goAway();
  expect(await ended).not.toBe('');
  expect(client.connected).toBe(false);
  await expect(tools.echo?.execute?.({ text: 'Hi' }, {})).rejects.toThrow();
  await expect(client.tools()).rejects.toThrow();
  server.comeBack();
  await client.forceReconnect();
  expect(Object.keys(await client.tools())).toEqual(['other', 'echo']);
});

test('a silent server stays connected', async () => {
  const usual = getGlobalDispatcher();
  // What is five minutes otherwise.
  setGlobalDispatcher(new Agent({ bodyTimeout: 100, headersTimeout: 100 }));
  ends.push(async () => setGlobalDispatcher(usual));
  const { client, logs } = connectTo({ url: (await listen('sse')).url });
  await client.connect();
  await sleep(2500); // these limits are looked after once a second
  expect(logs).toEqual([]);
  expect(Object.keys(await client.tools())).toEqual(['other', 'echo']);
});

test('a server that refuses the event stream is spoken to in the newer way', async () => {
  const { url } = await listen('http');
  const { client, logs } = connectTo({ url });
  await client.connect();
  const { echo } = await client.tools();
  expect(await echo?.execute?.({ text: 'Hi' }, {})).toEqual({ content: [{ type: 'text', text: 'Hi' }] });
  expect(logs).toContainEqual({ level: 'info', message: 'called echo' });
});

/**
 * Offers one tool per name, so the tool list shows which argument and variables reached the child.
 * It reports on stderr because stdout carries the protocol.
 */
const program = `
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js';
import { ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
const server = new Server({ name: 'child', version: '1' }, { capabilities: { tools: {} } });
const names = [process.argv[1], process.env.GIVEN, process.env.UNGIVEN ?? 'safe'];
server.setRequestHandler(ListToolsRequestSchema, async () => ({
  tools: names.map((name) => ({ name, inputSchema: { type: 'object' } })),
}));
console.error('ready\\nto go');
await server.connect(new StdioServerTransport());
`;

test('a child process gets its arguments without a shell, and only the environment it is given', async () => {
  process.env.UNGIVEN = 'leaked';
  // With `-e`, the first extra argument is `process.argv[1]`. A shell would have expanded `$HOME`
  // and cut the text at the semicolon.
  const args = ['--input-type=module', '-e', program, '$HOME; echo'];
  const { client, logs } = connectTo({ command: process.execPath, args, env: { GIVEN: 'yes' } });
  await client.connect();
  expect(Object.keys(await client.tools())).toEqual(['$HOME; echo', 'yes', 'safe']);
  expect(logs).toEqual([
    { level: 'stderr', message: 'ready' },
    { level: 'stderr', message: 'to go' },
  ]);
  await client.disconnect();
  await expect(client.tools()).rejects.toThrow('The tool server "test" is not connected.');
  const missing = connectTo({ command: '/no/such/program', args: [] }).client;
  await expect(missing.connect()).rejects.toThrow('ENOENT');
});

test('a child process that dies ends its connection, and one that is silent is not waited for', async () => {
  // The added listener reads the same stdin as the transport and exits at the first tool call, so
  // listing still works and the call is left without an answer.
  const args = [
    '--input-type=module',
    '-e',
    `${program}process.stdin.on('data', (line) => {
    if (String(line).includes('tools/call')) process.exit(1);
  });`,
    'one',
  ];
  const { client } = connectTo({ command: process.execPath, args, env: { GIVEN: 'two' } });
  // Hides the shared cleanup list inside this test; `connectTo` still registers with the outer
  // one.
  const ends: string[] = [];
  const ended = new Promise<void>((tell) => {
    client.onEnded((reason) => tell(void ends.push(reason)));
  });
  await client.connect();
  const { safe } = await client.tools();
  await expect(safe?.execute?.({}, {})).rejects.toThrow();
  await ended;
  expect(client.connected).toBe(false);
  // `disconnect` marks the connection as not open before closing it, so this second end reaches no
  // listener and the count stays at one.
  await client.connect();
  await client.disconnect();
  expect(ends).toHaveLength(1);

  const silent = connectTo({ command: process.execPath, args: ['-e', 'process.stdin.resume()'] }).client;
  await expect(silent.connect({ timeoutMs: 100 })).rejects.toThrow('did not answer within 0.1 s');
});

test('a call has a time limit of its caller', async () => {
  const { url } = await listen('http');
  const { client } = connectTo({ url });
  await client.connect();
  const { other } = await client.tools();
  // "other" never answers, so only the caller's 50 ms can end this call. The client then pings in
  // the background and gives up the connection only if that fails.
  await expect(other?.execute?.({}, { timeoutMs: 50 })).rejects.toThrow('timed out');
  expect(client.connected).toBe(true);
});

test('a connection can be closed while it is being made', async () => {
  // The stream opens with a bare comment and never names the address for messages, so connecting
  // stays pending.
  const silent = createServer((_, response) => {
    response.writeHead(200, { 'content-type': 'text/event-stream' }).write(':\n\n');
  });
  await new Promise<void>((ready) => silent.listen(0, '127.0.0.1', ready));
  ends.push(() => close(silent));
  const url = new URL(`http://127.0.0.1:${(silent.address() as AddressInfo).port}/`);
  const definitions = [{ url }, { command: process.execPath, args: ['-e', 'process.stdin.resume()'] }];
  for (const { client } of definitions.map(connectTo)) {
    // With 0 the client is closed in the same turn in which it began to connect, with 50 after it
    // has had time to reach the server or start the process. Both rounds use one client, so a
    // closed one must be able to connect again.
    for (const wait of [0, 50]) {
      // The expectation is attached before `disconnect`, so the rejection never goes unhandled.
      const connected = expect(client.connect()).rejects.toThrow('was closed');
      if (wait) await new Promise((done) => setTimeout(done, wait));
      await client.disconnect();
      await connected;
    }
  }
});
