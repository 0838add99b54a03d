import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import type { GatewayUsageSummary } from '../../../common/account';
import { maskSecrets } from '../../../common/secrets';
import { normalizePollResponse } from '../../../common/tasks';
import { writeFileAtomic } from '../../../platform/files';
import { convertToWav, getDuration } from '../../media';
import { request } from '../request';
import { type GatewayCall, GatewayError, GatewayRequests, readError } from './GatewayRequests';
import { gatewayRoot } from './gatewayRoot';
import { readChatStream } from './readChatStream';
import { numberIn, summarizeUsage } from './usage';

export interface ImageGenerationRequest {
  prompt: string;
  /** "1024x1024" */
  size: string;
  model: string;
  quality?: string;
  referenceImageDataUrls?: string[];
  targetDir?: string;
  targetFileName?: string;
  /** The address of a picture that this very order made before: it is only fetched. */
  madeAt?: unknown;
  /** Told the address of the new picture before it is fetched. */
  onMade?(address: string): void;
}

export interface VideoGenerationOptions {
  images?: string[];
  image?: string;
  size?: string;
  duration?: number;
  width?: number;
  height?: number;
  fps?: number;
  seed?: number;
  n?: number;
  response_format?: string;
  metadata?: object;
}

export interface MultimodalChatRequest {
  model: string;
  systemPrompt: string;
  userText: string;
  imageDataUrls: string[];
  signal?: AbortSignal;
}

export interface AsrResult {
  text: string;
  /** Times in seconds. */
  words: { word: string; start: number; end: number }[];
}

export interface VideoTaskStatus {
  status: string;
  url?: string;
  error?: string;
}

export type OnDelta = (piece: string, text: string) => void;

export const VUDEZI_BATCH_MAX_FRAMES = 10;
const NO_VISION_MODEL = 'No vision model configured. Please set a chat model in Settings.';

type Message = { role: string; content: unknown };
type ChatWords = Pick<GatewayCall, 'label' | 'fallback' | 'onRefusal' | 'signal'> & { noContent: string };

let instructionsOf: (agentId: string) => string | undefined = () => undefined;

/** The agents' side tells the instructions of "image-reverse-prompt" and "video-vudezi-batch" once at start. */
export function provideAgentInstructions(read: (agentId: string) => string | undefined): void {
  instructionsOf = read;
}

/**
 * The model gateway, for one address and key: speech, transcription, pictures, chat, films, models and
 * usage. Callers make one for a task or a request. Every failure is an error whose text holds no secret.
 */
export class NewApiService {
  private readonly apiKey: string;
  private readonly gateway: GatewayRequests;

  constructor(baseUrl: string, apiKey: string, options: { pause?: (ms: number) => Promise<unknown> } = {}) {
    const root = gatewayRoot(baseUrl);
    if (!root) throw new Error('New API base URL is required');
    this.apiKey = apiKey.trim();
    this.gateway = new GatewayRequests(root, this.apiKey, options.pause);
  }

  async tts(
    text: string,
    voice: string,
    model: string,
    outputDir = join(process.cwd(), 'assets', 'audio'),
    fileName = `${Date.now()}-${randomUUID()}.wav`,
  ): Promise<{ audioPath: string; duration: number }> {
    this.ensureApiKey();
    const body = {
      input: required(text, 'TTS text is required'),
      voice: required(voice, 'TTS voice is required'),
      model: required(model, 'TTS model is required'),
      response_format: 'wav',
    };
    const response = await this.post('/v1/audio/speech', body, {
      label: 'TTS request',
      fallback: 'New API TTS failed',
    });
    const audioPath = join(outputDir, fileName);
    await writeFileAtomic(audioPath, await readAudio(response));
    return { audioPath, duration: await getDuration(audioPath) };
  }

  async asr(audioPath: string, model: string, language?: string): Promise<AsrResult> {
    this.ensureApiKey();
    const source = required(audioPath, 'ASR audioPath is required');
    const form = new FormData();
    form.set('model', required(model, 'ASR model is required'));
    form.set('response_format', 'verbose_json');
    form.set('timestamp_granularities[]', 'word');
    if (language?.trim()) form.set('language', language.trim());

    const [bytes, name] = await readAsWav(source);
    form.set('file', new Blob([bytes], { type: 'audio/wav' }), name);
    const call = { method: 'POST', body: form, label: 'ASR request', fallback: 'New API ASR failed' };
    const answer = await (await this.gateway.send('/v1/audio/transcriptions', call)).json();
    const words = Array.isArray(answer?.words) ? answer.words : [];
    return {
      text: typeof answer?.text === 'string' ? answer.text : '',
      words: words.flatMap((entry: Record<string, unknown> | null) => {
        const word = entry?.word || entry?.text;
        if (typeof word !== 'string') return [];
        return [{ word, start: numberIn(entry?.start), end: numberIn(entry?.end) }];
      }),
    };
  }

  t2i(
    prompt: string,
    size: string,
    model: string,
    quality?: string,
    targetDir?: string,
    targetFileName?: string,
  ): Promise<{ imagePath: string }> {
    return this.generateImage({ prompt, size, model, quality, targetDir, targetFileName });
  }

  t2iWithReference(
    prompt: string,
    size: string,
    model: string,
    referenceImageDataUrls: string[],
    quality?: string,
    targetDir?: string,
    targetFileName?: string,
  ): Promise<{ imagePath: string }> {
    return this.generateImage({
      prompt,
      size,
      model,
      referenceImageDataUrls,
      quality,
      targetDir,
      targetFileName,
    });
  }

  async generateImage(wanted: ImageGenerationRequest): Promise<{ imagePath: string }> {
    this.ensureApiKey();
    const fields = {
      prompt: required(wanted.prompt, 'Image generation prompt is required'),
      size: required(wanted.size, 'Image generation size is required'),
      model: required(wanted.model, 'Image generation model is required'),
    };
    const image = wanted.madeAt ? { url: wanted.madeAt } : await this.orderImage({ ...wanted, ...fields });
    if (typeof image.url === 'string' && !image.b64_json) wanted.onMade?.(image.url);
    const [bytes, extension] = image.b64_json
      ? [Buffer.from(image.b64_json, 'base64'), '.png']
      : await this.downloadImage(image.url);
    const imagePath = join(
      wanted.targetDir ?? join(process.cwd(), 'assets', 'images'),
      wanted.targetFileName ?? `${Date.now()}-${randomUUID()}${extension}`,
    );
    await writeFileAtomic(imagePath, bytes);
    return { imagePath };
  }

  private async orderImage(wanted: ImageGenerationRequest): Promise<{ url?: unknown; b64_json?: string }> {
    const { prompt, size, model } = wanted;
    const references = wanted.referenceImageDataUrls?.filter(Boolean) ?? [];
    const words = { label: 'Image generation request', fallback: 'New API image generation failed' };
    const quality = wanted.quality ? { quality: wanted.quality } : {};
    const response =
      references.length === 0
        ? await this.post('/v1/images/generations', { model, prompt, size, n: 1, ...quality }, words)
        : await this.gateway.send('/v1/images/edits', {
            method: 'POST',
            body: editForm({ model, prompt, size, n: '1', ...quality }, references),
            ...words,
          });

    const image = (await response.json())?.data?.[0];
    if (!image) throw new Error('New API image generation returned no image data');
    return image;
  }

  /** Describes a picture and the prompt that would make it. */
  async vision(
    imageDataUrl: string,
    model: string,
    signal?: AbortSignal,
  ): Promise<{ analysis: string; prompt: string }> {
    this.ensureApiKey();
    const chosen = required(model, NO_VISION_MODEL);
    if (!imageDataUrl.startsWith('data:image/')) throw new Error('Vision image must be a data URL');
    const instructions =
      instructionsOf('image-reverse-prompt') ?? 'Analyze this image and describe it as a detailed prompt.';
    const content = [textPart(instructions), imagePart(imageDataUrl)];
    const answer = await this.chat(chosen, [{ role: 'user', content }], {
      label: 'Vision analysis request',
      fallback: 'Vision API call failed',
      noContent: 'Vision API returned no content',
      signal,
      onRefusal(reason) {
        if (!reason.includes('image_url') || !reason.includes('expected `text`')) return;
        throw new Error(
          `Model "${chosen}" does not support image input via this API endpoint. Please configure a vision-capable model (e.g., gpt-4o, gpt-4o-mini, gemini-2.0-flash) in Settings → Vision Model, or check that your API gateway supports multimodal messages.`,
        );
      },
    });
    return readImageAnalysis(answer);
  }

  async visionBatch(
    frameFiles: string[],
    userPrompt: string,
    model: string,
    signal?: AbortSignal,
    onDelta?: OnDelta,
  ): Promise<string> {
    this.ensureApiKey();
    const chosen = required(model, NO_VISION_MODEL);
    const frames = await Promise.all(
      frameFiles
        .slice(0, VUDEZI_BATCH_MAX_FRAMES)
        .map(async (file) => imagePart(`data:image/jpeg;base64,${await readFile(file, 'base64')}`)),
    );
    const messages = [
      { role: 'system', content: instructionsOf('video-vudezi-batch') ?? 'Analyze these video frames.' },
      { role: 'user', content: [textPart(userPrompt), ...frames] },
    ];
    const label = 'Vision batch analysis request';
    if (onDelta) return this.streamChatCompletion({ model: chosen, messages }, label, signal, onDelta);
    return this.chat(chosen, messages, {
      label,
      fallback: 'Vision batch API call failed',
      noContent: 'Vision batch API returned no content',
      signal,
    });
  }

  async completeChat(
    systemPrompt: string,
    userText: string,
    model: string,
    signal?: AbortSignal,
    onDelta?: OnDelta,
  ): Promise<string> {
    this.ensureApiKey();
    const chosen = required(model, 'No vision model configured. Please set a vision model in Settings.');
    const messages = [
      { role: 'system', content: systemPrompt },
      { role: 'user', content: userText },
    ];
    const label = 'Chat completion request';
    if (onDelta) return this.streamChatCompletion({ model: chosen, messages }, label, signal, onDelta);
    return this.chat(chosen, messages, {
      label,
      fallback: 'Chat completion API call failed',
      noContent: 'Chat completion API returned no content',
      signal,
    });
  }

  async chatCompletionMultimodal(wanted: MultimodalChatRequest): Promise<string> {
    this.ensureApiKey();
    const model = required(wanted.model, 'No model configured for multimodal chat completion');
    if (!wanted.imageDataUrls.every((url) => /^data:image\/[^;,]+;base64,/.test(url))) {
      throw new Error('Multimodal image must be a data:image/...;base64, URL');
    }
    const pictures = wanted.imageDataUrls.map(imagePart);
    const content = pictures.length === 0 ? wanted.userText : [textPart(wanted.userText), ...pictures];
    const messages = [
      { role: 'system', content: wanted.systemPrompt },
      { role: 'user', content },
    ];
    return this.chat(model, messages, {
      label: 'Multimodal chat completion request',
      fallback: 'Multimodal chat API call failed',
      noContent: 'Multimodal chat API returned no content',
      signal: wanted.signal,
    });
  }

  /** Nothing is tried again once the answer has begun. */
  async streamChatCompletion(
    body: object,
    label: string,
    signal: AbortSignal | undefined,
    onDelta: OnDelta,
  ): Promise<string> {
    const response = await this.post(
      '/v1/chat/completions',
      { ...body, stream: true },
      { label, fallback: 'Streaming chat API call failed', signal, headersWithin: 5 * 60_000 },
    );
    if (!response.body) throw new Error('Streaming chat API returned no response body');
    const text = (await readChatStream(response.body, onDelta)).trim();
    if (!text) throw new Error('Streaming chat API returned no content');
    return text;
  }

  async generateVideo(
    prompt: string,
    model: string,
    options: VideoGenerationOptions = {},
  ): Promise<{ taskId: string }> {
    this.ensureApiKey();
    const { images, image, seed, ...rest } = options;
    const body = {
      prompt: required(prompt, 'Video prompt is required'),
      model: required(model, 'Video model is required'),
      ...(images?.length ? { images } : image && { image }),
      // A size or length of 0 means none was chosen, a seed of 0 is one.
      ...Object.fromEntries(Object.entries(rest).filter(([, value]) => value)),
      ...(seed !== undefined && { seed }),
    };
    const { duration, width, height, fps } = options;
    const summary = {
      model,
      prompt: prompt.length,
      images: images?.length ?? 0,
      duration,
      width,
      height,
      fps,
    };
    console.info('[gateway] video request:', summary);
    const response = await this.post('/v1/video/generations', body, {
      label: 'Video generation request',
      fallback: 'New API video generation failed',
    });
    console.info('[gateway] video answer:', response.status, response.headers.get('content-type'));
    const taskId = (await response.json())?.task_id;
    if (!taskId) throw new Error('New API video generation response did not include task_id');
    return { taskId };
  }

  async pollVideoStatus(taskId: string): Promise<VideoTaskStatus> {
    this.ensureApiKey();
    const id = required(taskId, 'Video taskId is required');
    const response = await this.gateway.send(`/v1/video/generations/${encodeURIComponent(id)}`, {
      label: 'Video status request',
      fallback: 'New API video status request failed',
    });
    const { status = 'unknown', url, error } = normalizePollResponse(await response.json());
    return { status, url, error: error && maskSecrets(error.message) };
  }

  async listModels(): Promise<{ id: string; owned_by?: string }[]> {
    this.ensureApiKey();
    const response = await this.gateway.send('/v1/models', {
      label: 'List models request',
      fallback: 'New API listModels failed',
    });
    const { data } = await response.json();
    const models: Record<string, string>[] = Array.isArray(data) ? data : [];
    return models.flatMap(({ id, owned_by }) =>
      typeof id === 'string' && id.trim() ? [{ id, owned_by }] : [],
    );
  }

  /** One try: a wrong key is told at once. */
  async validateKey(): Promise<boolean> {
    this.ensureApiKey();
    const response = await this.gateway.attempt('/v1/models', { label: '', fallback: '', anyStatus: true });
    await response.body?.cancel();
    return response.ok;
  }

  /** What one of the two sources cannot tell counts as nothing. */
  async getUsage(): Promise<GatewayUsageSummary> {
    this.ensureApiKey();
    const now = Date.now();
    const [token, daily] = await Promise.all([
      this.gateway
        .send('/api/usage/token/', { label: 'Get usage request', fallback: 'New API get usage failed' })
        .then((response) => response.json())
        .catch(() => ({})),
      this.readDailyUsage(Math.floor(now / 1000)).catch(() => []),
    ]);
    return summarizeUsage(token ?? {}, daily, now);
  }

  private async readDailyUsage(now: number): Promise<Record<string, unknown>[]> {
    const week = new URLSearchParams({ start_timestamp: String(now - 604_800), end_timestamp: String(now) });
    const response = await this.gateway.send(`/api/data/self?${week}`, {
      label: 'Get daily usage data',
      fallback: 'Get daily usage data',
      anyStatus: true,
    });
    const answer = await response.json();
    return answer?.success === true && Array.isArray(answer.data) ? answer.data : [];
  }

  private ensureApiKey(): void {
    if (!this.apiKey) throw new Error('New API key is not configured');
  }

  private post(path: string, body: object, call: GatewayCall): Promise<Response> {
    const headers = { 'Content-Type': 'application/json' };
    return this.gateway.send(path, { method: 'POST', headers, body: JSON.stringify(body), ...call });
  }

  private async chat(model: string, messages: Message[], words: ChatWords): Promise<string> {
    const { noContent, ...call } = words;
    const answer = await (await this.post('/v1/chat/completions', { model, messages }, call)).json();
    const content = answer?.choices?.[0]?.message?.content;
    if (typeof content !== 'string' || !content.trim()) throw new Error(noContent);
    return content.trim();
  }

  private async downloadImage(url: unknown): Promise<[bytes: Buffer, extension: string]> {
    if (typeof url !== 'string' || !url) throw new Error('New API image generation returned no image URL');
    const response = await this.gateway.send(url, {
      label: 'Image download request',
      fallback: 'Failed to download generated image',
    });
    const type = response.headers.get('content-type') ?? '';
    const named = URL.canParse(url) ? extname(new URL(url).pathname) : '';
    const extension = type.includes('jpeg') ? '.jpg' : type.includes('webp') ? '.webp' : named || '.png';
    return [Buffer.from(await response.arrayBuffer()), extension];
  }
}

function required(value: string | undefined, message: string): string {
  const trimmed = value?.trim();
  if (!trimmed) throw new Error(message);
  return trimmed;
}

function textPart(text: string): object {
  return { type: 'text', text };
}

function imagePart(url: string): object {
  return { type: 'image_url', image_url: { url } };
}

function editForm(fields: Record<string, string | undefined>, references: string[]): FormData {
  const form = new FormData();
  for (const [name, value] of Object.entries(fields)) if (value) form.set(name, value);
  for (const [index, dataUrl] of references.entries()) {
    const comma = dataUrl.indexOf(',');
    if (comma < 0) throw new Error('Invalid data URL');
    const type = /^data:(image\/[a-z]+)/.exec(dataUrl)?.[1];
    if (!type) throw new Error('Invalid data URL MIME type');
    const bytes = Buffer.from(dataUrl.slice(comma + 1), 'base64');
    form.append('image[]', new Blob([bytes], { type }), `reference-${index}.png`);
  }
  return form;
}

async function readAudio(response: Response): Promise<Buffer> {
  if (!response.headers.get('content-type')?.includes('application/json')) {
    return Buffer.from(await response.arrayBuffer());
  }
  const { data, audio, url } = await response.json();
  if (data || audio) return Buffer.from(data || audio, 'base64');
  if (!url) throw new Error('New API TTS returned an unexpected JSON payload');
  const download = await request(url, { within: 5 * 60_000 });
  if (!download.ok) {
    throw new GatewayError(
      await readError(download, 'Failed to download synthesized audio'),
      download.status,
    );
  }
  return Buffer.from(await download.arrayBuffer());
}

async function readAsWav(source: string): Promise<[bytes: Uint8Array<ArrayBuffer>, name: string]> {
  if (extname(source).toLowerCase() === '.wav')
    return [new Uint8Array(await readFile(source)), basename(source)];
  const wav = join(tmpdir(), 'tessaloom', 'newapi', `${Date.now()}-${randomUUID()}.wav`);
  try {
    await convertToWav(source, wav).catch((error) => {
      throw new Error(`FFmpeg conversion failed: ${error.message}`);
    });
    return [new Uint8Array(await readFile(wav)), basename(wav)];
  } finally {
    await rm(wav, { force: true });
  }
}

function readImageAnalysis(answer: string): { analysis: string; prompt: string } {
  const json = answer.replace(/```(?:json)?/g, '').trim();
  let fields: { analysis?: unknown; prompt?: unknown };
  try {
    fields = JSON.parse(json);
  } catch {
    throw new Error(`Failed to parse vision API response as JSON: ${json.slice(0, 200)}`);
  }
  const [analysis, prompt] = [fields?.analysis, fields?.prompt].map((text) =>
    typeof text === 'string' ? text.trim() : '',
  );
  if (!analysis || !prompt) throw new Error('Vision API response missing required fields (analysis/prompt)');
  return { analysis, prompt };
}
