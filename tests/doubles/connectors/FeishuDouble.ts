/*
 * Plays the open platform for an application under test: it gives out a token over HTTP, names the
 * address of a WebSocket and sends through it what people write. A message goes from write through
 * toFrame to the open sockets, and the application's replies come back as HTTP posts, which take
 * checks and reports to onText. The base class serves the routes and remembers the requests, from
 * which texts reads the replies. The endpoint route needs the port of the socket server, so start
 * must have finished before it is asked.
 */
import { randomUUID } from 'node:crypto';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { type Answer, Double, type RecordedRequest } from '../kit';

interface Written {
  text: string;
  /** Ben, unless somebody else writes. */
  openId?: string;
  /** A group. Without one the chat is that with its sender. */
  chatId?: string;
  /**
   * Random if left out. Giving an id that was used before hands the same message over again,
   * though under a new event id.
   */
  messageId?: string;
  mentions?: { key: string; name: string }[];
}

/** The open platform of Feishu, with one application and whoever writes to it. */
export class FeishuDouble extends Double {
  readonly appId = 'cli_a7c3f1e2b4d8900e';
  readonly appSecret = '9fKqHarbourLightsAndFogSignalst2Wd';
  readonly ben = 'ou_3b1e94c07d5a4f6288e0c9a17f52d6be';
  /** Told of every text that the application writes. */
  onText: (text: string) => void = () => undefined;

  private readonly token = 't-harbour-tenant-token';
  private sockets: WebSocketServer | undefined;

  constructor() {
    super('feishu');
    this.secrets.push({ name: 'application secret', value: this.appSecret });
    this.controls.write = (message: Written) => void this.write(message);
    this.route('POST', '/open-apis/auth/v3/tenant_access_token/internal', ({ json }) => {
      const { app_id, app_secret } = json as Record<string, string>;
      // A wrong id or secret is told by the code in the body; the answer sets no HTTP status of
      // its own.
      return app_id === this.appId && app_secret === this.appSecret
        ? { json: { code: 0, msg: 'ok', tenant_access_token: this.token, expire: 7200 } }
        : { json: { code: 10014, msg: 'app secret invalid' } };
    });
    this.route('POST', '/open-apis/im/v1/messages', (request) => this.take(request));
    this.route('POST', '/callback/ws/endpoint', ({ json }) => {
      const { AppID, AppSecret } = json as Record<string, string>;
      if (AppID !== this.appId || AppSecret !== this.appSecret) {
        return { json: { code: 10014, msg: 'app secret invalid', data: {} } };
      }
      // The system picks the port when start listens on 0, so it can only be read here, at the
      // time of the request.
      const { port } = this.sockets!.address() as AddressInfo;
      const ClientConfig = {
        PingInterval: 120,
        ReconnectCount: -1,
        ReconnectInterval: 120,
        ReconnectNonce: 30,
      };
      const URL = `ws://127.0.0.1:${port}/?device_id=1&service_id=1`;
      return { json: { code: 0, msg: 'ok', data: { URL, ClientConfig } } };
    });
  }

  override async start(): Promise<void> {
    await super.start();
    const sockets = new WebSocketServer({ port: 0, host: '127.0.0.1' });
    this.sockets = sockets;
    sockets.on('connection', (socket) => {
      // Frames are not decoded. The word stands as plain bytes inside the binary form, so
      // searching the frame as text is enough to recognise a ping.
      socket.on(
        'message',
        (frame) => String(frame).includes('ping') && socket.send(toFrame(0, { type: 'pong' })),
      );
    });
    // Until the server listens, its address has no port for the endpoint route to give out.
    await new Promise((listening) => sockets.once('listening', listening));
  }

  override async stop(): Promise<void> {
    // Closing a WebSocketServer does not end its open connections, and its callback waits for
    // them. Without this step stop could hang.
    this.hangUp();
    // A double that was never started has no socket server, and then there is nothing to wait for.
    await new Promise((closed) => (this.sockets ? this.sockets.close(closed) : closed(undefined)));
    await super.stop();
  }

  /** How many long connections there are. */
  get connections(): number {
    return this.sockets?.clients.size ?? 0;
  }

  /** Breaks the long connections. */
  hangUp(): void {
    for (const socket of this.sockets?.clients ?? []) socket.terminate();
  }

  /** Somebody writes to the application. Answers the id of the message. */
  write({ text, openId = this.ben, chatId, messageId = randomUUID(), mentions }: Written): string {
    // Ben's private chat is 'oc_ben', the default of texts. Another sender gets one from the own
    // id, so 'ou_x' writes in 'oc_ou_x'.
    const privateChat = openId === this.ben ? 'oc_ben' : `oc_${openId}`;
    // The text is JSON within JSON, since content is itself a string. Mentions left undefined
    // vanish when the event is written out.
    const event = {
      schema: '2.0',
      header: { event_type: 'im.message.receive_v1', event_id: randomUUID() },
      event: {
        sender: { sender_id: { open_id: openId } },
        message: {
          message_id: messageId,
          chat_id: chatId ?? privateChat,
          chat_type: chatId ? 'group' : 'p2p',
          create_time: String(Date.now()),
          message_type: 'text',
          content: JSON.stringify({ text }),
          mentions,
        },
      },
    };
    const headers = { type: 'event', message_id: randomUUID(), sum: '1', seq: '0', trace_id: '1' };
    // Goes to every open connection. With none open nobody receives the message and it is not kept
    // for later, yet its id is still returned.
    for (const socket of this.sockets?.clients ?? new Set<WebSocket>()) {
      socket.send(toFrame(1, headers, JSON.stringify(event)));
    }
    return messageId;
  }

  /** What the application has written to a chat or a person. */
  texts(receiver = 'oc_ben'): string[] {
    return this.seen({ path: '/open-apis/im/v1/messages', body: { receive_id: receiver } }).map(textOf);
  }

  private take(request: RecordedRequest): Answer {
    // Checked first, so onText hears nothing of a text that came with a wrong token.
    if (request.headers.authorization !== `Bearer ${this.token}`) {
      return { status: 400, json: { code: 99991663, msg: 'Invalid access token for authorization' } };
    }
    this.onText(textOf(request));
    return { json: { code: 0, msg: 'success', data: { message_id: randomUUID() } } };
  }
}

function textOf({ json }: RecordedRequest): string {
  return JSON.parse((json as { content: string }).content).text;
}

/** A frame of the long connection, in the binary form of protocol buffers. */
function toFrame(method: number, headers: Record<string, string>, payload?: string): Buffer {
  // Fields 1 to 3 are plain numbers, each with the value 1. The tag is the field number shifted by
  // three with wire type 0, which gives the byte pairs 8 1, 16 1 and 24 1.
  const [sequence, log, service] = [1, 2, 3].map((field) => Buffer.from([field << 3, 1]));
  // Each header is a field 5 of its own that holds its key as field 1 and its value as field 2.
  // The method is written as a single byte, which holds only for values below 128.
  return Buffer.concat([
    ...([sequence, log, service] as Buffer[]),
    Buffer.from([4 << 3, method]),
    ...Object.entries(headers).map(([key, value]) =>
      toField(5, Buffer.concat([toField(1, Buffer.from(key)), toField(2, Buffer.from(value))])),
    ),
    ...(payload === undefined ? [] : [toField(8, Buffer.from(payload))]),
  ]);
}

/**
 * Writes a tag of wire type 2, the length and then the content. The tag fits one byte only for
 * field numbers up to 15.
 */
function toField(field: number, content: Buffer): Buffer {
  const length: number[] = [];
  // The length goes out seven bits at a time, lowest first, with the high bit set while more
  // follow: 300 becomes 172 and 2. The second condition makes an empty content still write its
  // length, a single 0.
  for (let rest = content.length; rest > 0 || length.length === 0; rest >>>= 7) {
    length.push((rest & 0x7f) | (rest > 0x7f ? 0x80 : 0));
  }
  return Buffer.concat([Buffer.from([(field << 3) | 2, ...length]), content]);
}
