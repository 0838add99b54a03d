import type { FilesDouble } from '../files';
import { type Answer, Double, type RecordedRequest } from '../kit';
import { clip, film, picture, silence, tone } from '../media';
import { type ChatMatch, type ChatReply, type ChatRequest, ChatScript } from './ChatScript';
import { type GatewayLimits, Pace, refuseBeyond } from './limits';
import { type GatewayJob, TaskScript } from './TaskScript';

/** Who makes the media that are ordered. */
export interface MediaMakers {
  picture(size: string | undefined, prompt: string | undefined): Promise<Buffer>;
  /** Speech as an MP3, or as a WAV. */
  speech(ask: { input: string; voice: string; response_format: string }): Buffer | Promise<Buffer>;
  /** The film or sound of an asynchronous task. */
  result(job: GatewayJob): Promise<Buffer>;
}

/** The model gateway: chat, pictures, speech, asynchronous tasks, models and usage. */
export class GatewayDouble extends Double {
  /** The key of the local settings; an account's key is the hosted stand-in's. */
  readonly key = 'sk-double-gateway-local-0001';
  readonly keys = new Set([this.key]);

  readonly chat = new ChatScript();
  readonly tasks = new TaskScript(async (job) =>
    this.files.put(`/results/${job.id}${resultType(job)}`, await this.makers.result(job)),
  );
  /** One colour and one tone: enough wherever nobody looks. */
  makers: MediaMakers = {
    picture,
    speech: ({ response_format: format }) => (format === 'mp3' ? silence(1) : tone(1)),
    result: resultOf,
  };

  /** How pictures arrive: in the answer or as an address. */
  pictures: 'b64_json' | 'url' = 'b64_json';
  /** How speech arrives: as bytes, or as JSON with one of three fields. */
  speech: 'bytes' | 'data' | 'audio' | 'url' = 'bytes';
  transcript = {
    text: '你好 世界',
    words: [
      { word: '你好', start: 0, end: 0.5 },
      { word: '世界', start: 0.5, end: 1 },
    ],
  };
  models = [{ id: 'chat-1', owned_by: 'doubles' }];
  /** What this gateway has less than others. */
  limits: GatewayLimits = {};
  private readonly pace = new Pace();
  usage = {
    token: {
      name: 'double',
      total_granted: 1000,
      total_used: 100,
      total_available: 900,
      unlimited_quota: false,
    },
    daily: [] as { created_at: number; quota: number; count: number; model_name: string }[],
  };

  /** `files` is another origin, which no key may reach. */
  constructor(private readonly files: FilesDouble) {
    super('gateway');
    this.controls.reply = ({ match = {}, reply }: { match?: ChatMatch; reply: ChatReply }) =>
      this.chat.reply(match, reply);
    this.controls.task = ({ part = {}, answers }: { part?: object; answers: object[] }) =>
      this.tasks.script(part, ...answers);
    this.addKey(this.key);
    this.keyed('POST', '/v1/chat/completions', (request) => this.chat.answer(request.json as ChatRequest));
    this.keyed('POST', '/v1/images/(?:generations|edits)', (request) => this.paint(request));
    this.keyed('POST', '/v1/audio/speech', (request) => this.speak(request));
    this.keyed('POST', '/v1/audio/transcriptions', () => ({ json: this.transcript }));
    this.keyed('POST', '/v1/video/generations', ({ json }) => this.tasks.submit(json as GatewayJob['body']));
    this.keyed('GET', '/v1/video/generations/([^/]+)', (_, [id]) => this.tasks.poll(id!));
    this.keyed('GET', '/v1/videos/([^/]+)/content', (_, [id]) => this.content(id!));
    this.keyed('GET', '/v1/models', () => ({ json: { object: 'list', data: this.models } }));
    this.keyed('GET', '/api/usage/token/', () => ({ json: { code: true, data: this.usage.token } }));
    this.keyed('GET', '/api/data/self', () => ({ json: { success: true, data: this.usage.daily } }));
  }

  /** Makes another key valid, such as that of an account. */
  addKey(key: string): void {
    this.keys.add(key);
    this.secrets.push({ name: 'gateway key', value: key });
  }

  private keyed(
    method: string,
    path: string,
    handler: (request: RecordedRequest, parts: string[]) => Answer | Promise<Answer>,
  ): void {
    const anyVersion = path.replace(/^\/v1/, String.raw`(?:/\w+)*/v\d+`);
    this.route(method, anyVersion, (request, parts) => {
      const { version = '/v1' } = this.limits;
      const usual = request.path.startsWith(version) ? `/v1${request.path.slice(version.length)}` : '';
      if (path.startsWith('/v1') && !usual) return { status: 404, body: 'Not Found' };
      const isKnown = this.keys.has((request.headers.authorization ?? '').replace('Bearer ', ''));
      if (!isKnown) return { status: 401, json: { error: { message: 'Invalid token' } } };
      const refusal =
        refuseBeyond(this.limits, usual, request) ?? this.pace.refuse(this.limits, usual, request);
      return refusal ?? handler(request, parts);
    });
  }

  private async paint(request: RecordedRequest): Promise<Answer> {
    const fields = (request.json ?? Object.fromEntries(request.form ?? [])) as Record<string, string>;
    const bytes = await this.makers.picture(fields.size, fields.prompt);
    const image =
      this.pictures === 'b64_json'
        ? { b64_json: bytes.toString('base64') }
        : { url: this.files.put(`/pictures/${this.requests.length}.png`, bytes) };
    return { json: { created: 1, data: [image] } };
  }

  private async speak({ json }: RecordedRequest): Promise<Answer> {
    const ask = json as Parameters<MediaMakers['speech']>[0];
    const { response_format: format } = ask;
    const sound = await this.makers.speech(ask);
    if (this.speech === 'bytes') return { headers: { 'content-type': `audio/${format}` }, body: sound };
    const value =
      this.speech === 'url'
        ? this.files.put(`/speech/${this.requests.length}.${format}`, sound)
        : sound.toString('base64');
    return { json: { [this.speech]: value } };
  }

  private async content(id: string): Promise<Answer> {
    const job = this.tasks.jobs.find((job) => job.id === id);
    if (!job) return { status: 404, json: { error: { message: 'Video not found' } } };
    return { headers: { 'content-type': 'video/mp4' }, body: await this.makers.result(job) };
  }
}

export function isSound(job: GatewayJob): boolean {
  return /ace-step|woosh|sfx|voice|tts/.test(String(job.body.model));
}

function resultType(job: GatewayJob): string {
  return isSound(job) ? '.wav' : '.mp4';
}

/** A sound of the length asked, or a film of the size and length asked; a fixed one when the order names neither. */
async function resultOf(job: GatewayJob): Promise<Buffer> {
  const [seconds, width, height] = ['duration', 'width', 'height'].map(
    (name) => Number(job.body[name]) || undefined,
  );
  if (isSound(job)) return tone(seconds ?? 1);
  return seconds || width || height ? film({ seconds, width, height }) : clip;
}
