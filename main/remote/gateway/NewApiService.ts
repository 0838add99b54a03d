/*
 * Checks and trims what callers pass in, turns it into gateway requests and reduces the answers to
 * plain values or saved files. All calls of one service go through the same request object, which
 * does the sending and retrying. Speech and pictures are made in two steps: an order gives either
 * bytes or an address, and the file is then written or downloaded accordingly. Chat calls differ
 * mainly in their messages and error texts and meet in `askModel`, which streams when a listener
 * is given.
 */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { GatewayUsageSummary } from '../../../common/account';
import { getAgentDefinition } from '../../../common/instructions';
import { isPlainObject, textOf } from '../../../common/json';
import { refusesAllPictures } from '../../../platform/agents';
import { renameWhenFree, writeFileAtomic } from '../../../platform/files';
import { FfmpegService } from '../../media';
import {
  askModel,
  type ChatRequest,
  imagePart,
  type OnDelta,
  readImageAnalysis,
  streamChatCompletion,
  textPart,
} from './chatCompletions';
import { GatewayError } from './GatewayError';
import { GatewayRequests } from './GatewayRequests';
import { gatewayRoot } from './gatewayRoot';
import { downloadPicture, orderPicture, type PictureOrder } from './pictures';
import type { MadeFile } from './readMadeFile';
import { downloadSpeech, orderSpeech, readAsWav, type SpeechOrder } from './speech';
import { extractNumber, readUsage } from './usage';

/**
 * Without a folder the default one is used. Without a file name a unique one is made up and given
 * the ending of the picture.
 */
export interface ImageGenerationRequest extends PictureOrder {
  targetDir?: string;
  targetFileName?: string;
}

export interface MultimodalChatRequest {
  model: string;
  systemPrompt: string;
  userText: string;
  /**
   * May be empty; the request then carries plain text only.
   */
  imageDataUrls: string[];
  signal?: AbortSignal;
}

export interface AsrResult {
  /**
   * Empty when the answer holds no text, so callers cannot tell silence from a missing field.
   */
  text: string;
  /** Times in seconds. */
  words: { word: string; start: number; end: number }[];
}

/**
 * Frames beyond this are dropped without an error: of 12 files the first 10 are sent. Callers with
 * more must split them up themselves.
 */
export const VUDEZI_BATCH_MAX_FRAMES = 10;
/**
 * Fixed when the module loads, so a later change of the working directory does not move it.
 */
const DEFAULT_TTS_OUTPUT_DIR = join(process.cwd(), 'assets', 'audio');
const DEFAULT_IMAGE_OUTPUT_DIR = join(process.cwd(), 'assets', 'images');
const NO_VISION_MODEL = 'No vision model configured. Please set a chat model in Settings.';

/**
 * The model gateway, for one address and key: speech, transcription, pictures, chat, films, models and
 * usage. Callers make one for a task or a request. Every failure is an error whose text holds no secret.
 */
export class NewApiService {
  private readonly apiKey: string;
  private readonly gateway: GatewayRequests;

  /**
   * A blank address fails here, a blank key only at the first call that needs it. So a service can
   * be built before a key is set. `pause` replaces the wait between tries.
   */
  constructor(baseUrl: string, apiKey: string, options: { pause?: (ms: number) => Promise<unknown> } = {}) {
    // A pasted endpoint address is cut back to its root, since each call adds its own path such as
    // /v1/models.
    const root = gatewayRoot(baseUrl);
    if (!root) throw new Error('New API base URL is required');
    this.apiKey = apiKey.trim();
    this.gateway = new GatewayRequests(root, this.apiKey, options.pause);
  }

  /** Has a text spoken. The sound comes with the answer, or waits at an address for `downloadSpeech`. */
  async orderSpeech(wanted: SpeechOrder): Promise<MadeFile> {
    this.ensureApiKey();
    // The spread comes first so that the trimmed values below replace the raw ones.
    return orderSpeech(this.gateway, {
      ...wanted,
      text: required(wanted.text, 'TTS text is required'),
      voice: required(wanted.voice, 'TTS voice is required'),
      model: required(wanted.model, 'TTS model is required'),
    });
  }

  /**
   * Saves the speech and measures it. The default name is made anew for each call, so two calls do
   * not overwrite each other.
   */
  async tts(
    text: string,
    voice: string,
    model: string,
    outputDir = DEFAULT_TTS_OUTPUT_DIR,
    fileName = `${Date.now()}-${randomUUID()}.wav`,
  ): Promise<{ audioPath: string; duration: number }> {
    const made = await this.orderSpeech({ text, voice, model, format: 'wav' });
    const audioPath = join(outputDir, fileName);
    // An order gives either bytes or an address, and this check tells TypeScript which. Both ways
    // must have finished writing before the duration is read from the file.
    if ('bytes' in made) await writeFileAtomic(audioPath, made.bytes);
    else await downloadSpeech(this.gateway, made.url, audioPath);
    return { audioPath, duration: await new FfmpegService().getDuration(audioPath) };
  }

  /**
   * Transcribes a sound or film file with a time for each word. Key, path and model are checked
   * before the file is read, so a missing setting costs no conversion.
   */
  async asr(audioPath: string, model: string, language?: string): Promise<AsrResult> {
    this.ensureApiKey();
    const source = required(audioPath, 'ASR audioPath is required');
    const form = new FormData();
    form.set('model', required(model, 'ASR model is required'));
    form.set('response_format', 'verbose_json');
    form.set('timestamp_granularities[]', 'word');
    // The field is left out when blank, rather than sent empty.
    if (language?.trim()) form.set('language', language.trim());

    // Gives WAV bytes whatever the source was, which is why the type below can be fixed.
    const [bytes, name] = await readAsWav(source);
    form.set('file', new Blob([bytes], { type: 'audio/wav' }), name);
    const call = { method: 'POST', body: form, label: 'ASR request', fallback: 'New API ASR failed' };
    const answer = await (await this.gateway.send('/v1/audio/transcriptions', call)).json();
    // The answer may be null or lack the list; both give no words instead of an error.
    const words = Array.isArray(answer?.words) ? answer.words : [];
    return {
      text: typeof answer?.text === 'string' ? answer.text : '',
      words: words.flatMap((entry: Record<string, unknown> | null) => {
        // Entries may name the word `word` or `text`. One with neither is dropped, and a missing
        // time becomes 0: { text: "a", start: "0.5" } gives { word: "a", start: 0.5, end: 0 }.
        const word = entry?.word || entry?.text;
        if (typeof word !== 'string') return [];
        return [
          { word, start: NewApiService.toNumber(entry?.start), end: NewApiService.toNumber(entry?.end) },
        ];
      }),
    };
  }

  /** A picture from words alone; see `generateImage`. */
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

  /** A picture made after others, given as data URLs. */
  t2iWithReference(
    prompt: string,
    size: string,
    model: string,
    referenceImageDataUrls: string[],
    quality?: string,
    targetDir?: string,
    targetFileName?: string,
  ): Promise<{ imagePath: string }> {
    const order = { prompt, size, model, quality, referenceImageDataUrls };
    return this.generateImage({ ...order, targetDir, targetFileName });
  }

  /** Has a picture made. It comes with the answer, or waits at an address for `downloadPicture`. */
  async orderImage(wanted: PictureOrder): Promise<MadeFile> {
    this.ensureApiKey();
    return orderPicture(this.gateway, {
      ...wanted,
      prompt: required(wanted.prompt, 'Image generation prompt is required'),
      size: required(wanted.size, 'Image generation size is required'),
      model: required(wanted.model, 'Image generation model is required'),
    });
  }

  /** Answers the ending that suits the picture. */
  downloadPicture(url: string, file: string, signal?: AbortSignal): Promise<string> {
    // Writes to `file` exactly as named and only reports the ending. Renaming is up to the caller,
    // as `generateImage` does.
    return downloadPicture(this.gateway, url, file, signal);
  }

  /**
   * Orders a picture and saves it, answering the path where it finally lies.
   */
  async generateImage(wanted: ImageGenerationRequest): Promise<{ imagePath: string }> {
    const made = await this.orderImage(wanted);
    const folder = wanted.targetDir ?? DEFAULT_IMAGE_OUTPUT_DIR;
    const name = wanted.targetFileName ?? `${Date.now()}-${randomUUID()}`;
    // A name given by the caller is kept as it is, whatever the picture's format; only a made-up
    // name gets an ending.
    const imagePath = (ending: string) => join(folder, wanted.targetFileName ? name : name + ending);
    let ending = '.png';
    if ('bytes' in made) {
      await writeFileAtomic(imagePath(ending), made.bytes);
    } else {
      // The ending is known only after the download, so the file first gets the bare name. A
      // made-up name "x" is fetched as "x" and then renamed to "x.png"; with a given name both
      // paths are equal and nothing is renamed.
      const fetched = join(folder, name);
      ending = await this.downloadPicture(made.url, fetched, wanted.signal);
      if (imagePath(ending) !== fetched) await renameWhenFree(fetched, imagePath(ending));
    }
    return { imagePath: imagePath(ending) };
  }

  /** Describes a picture and the prompt that would make it. */
  async vision(
    imageDataUrl: string,
    model: string,
    signal?: AbortSignal,
  ): Promise<{ analysis: string; prompt: string }> {
    this.ensureApiKey();
    const chosen = required(model, NO_VISION_MODEL);
    // Looks only at the start of the URL, and refuses web addresses before a request is made.
    if (!imageDataUrl.startsWith('data:image/')) throw new Error('Vision image must be a data URL');
    const { defaultInstructions } = getAgentDefinition('image-reverse-prompt');
    const content = [textPart(defaultInstructions), imagePart(imageDataUrl)];
    const answer = await askModel(
      this.gateway,
      { model: chosen, messages: [{ role: 'user', content }] },
      {
        label: 'Vision analysis request',
        fallback: 'Vision API call failed',
        noContent: 'Vision API returned no content',
        isOrder: true,
        signal,
        // Returning leaves the refusal to the usual handling. Throwing replaces the error with
        // advice the user can act on, and ends the tries even for a status that would otherwise be
        // repeated.
        onRefusal(reason) {
          if (!refusesAllPictures(reason)) return;
          throw new Error(
            `Model "${chosen}" does not support image input via this API endpoint. Please configure a vision-capable model (e.g., gpt-4o, gpt-4o-mini, gemini-2.0-flash) in Settings → Vision Model, or check that your API gateway supports multimodal messages.`,
          );
        },
      },
    );
    // Strips a code fence and insists on both fields; an answer with only one of them is an error.
    return readImageAnalysis(answer);
  }

  /**
   * Asks one question about several frames of a film, given as files.
   */
  async visionBatch(
    frameFiles: string[],
    userPrompt: string,
    model: string,
    signal?: AbortSignal,
    onDelta?: OnDelta,
  ): Promise<string> {
    this.ensureApiKey();
    const chosen = required(model, NO_VISION_MODEL);
    // The frames keep the order of the files although they are read at the same time. One
    // unreadable file fails the whole call before anything is sent. They are labelled as JPEG
    // without a look at their content.
    const frames = await Promise.all(
      frameFiles
        .slice(0, VUDEZI_BATCH_MAX_FRAMES)
        .map(async (file) => imagePart(`data:image/jpeg;base64,${await readFile(file, 'base64')}`)),
    );
    const messages = [
      { role: 'system', content: getAgentDefinition('video-vudezi-batch').defaultInstructions },
      { role: 'user', content: [textPart(userPrompt), ...frames] },
    ];
    // With `onDelta` the call takes the streaming path, which uses its own error texts; `fallback`
    // and `noContent` then have no effect.
    return askModel(
      this.gateway,
      { model: chosen, messages },
      {
        label: 'Vision batch analysis request',
        fallback: 'Vision batch API call failed',
        noContent: 'Vision batch API returned no content',
        signal,
        onDelta,
      },
    );
  }

  /**
   * Answers one question in text alone. Only the model name is trimmed and required; both prompts
   * go out as given, and the system prompt may be empty.
   */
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
    return askModel(
      this.gateway,
      { model: chosen, messages },
      {
        label: 'Chat completion request',
        fallback: 'Chat completion API call failed',
        noContent: 'Chat completion API returned no content',
        signal,
        onDelta,
      },
    );
  }

  async chatCompletionMultimodal(wanted: MultimodalChatRequest): Promise<string> {
    this.ensureApiKey();
    const model = required(wanted.model, 'No model configured for multimodal chat completion');
    // Stricter than `vision`: the type must be followed directly by ;base64, so
    // "data:image/png;base64,AAAA" passes and "data:image/png,AAAA" does not. An empty list
    // passes.
    if (!wanted.imageDataUrls.every((url) => /^data:image\/[^;,]+;base64,/.test(url))) {
      throw new Error('Multimodal image must be a data:image/...;base64, URL');
    }
    const pictures = wanted.imageDataUrls.map(imagePart);
    // Without pictures the content is a plain string, the simplest form of a chat message;
    // otherwise it is a list of parts with the text first.
    const content = pictures.length === 0 ? wanted.userText : [textPart(wanted.userText), ...pictures];
    const messages = [
      { role: 'system', content: wanted.systemPrompt },
      { role: 'user', content },
    ];
    return askModel(
      this.gateway,
      { model, messages },
      {
        label: 'Multimodal chat completion request',
        fallback: 'Multimodal chat API call failed',
        noContent: 'Multimodal chat API returned no content',
        signal: wanted.signal,
      },
    );
  }

  /** Sends any chat request and answers its whole text; `onDelta` hears of each piece. */
  streamChatCompletion(
    chat: ChatRequest,
    label: string,
    signal: AbortSignal | undefined,
    onDelta: OnDelta,
  ): Promise<string> {
    // The request goes out as the caller built it, apart from the stream flag: the model name is
    // not trimmed or required here.
    return streamChatCompletion(this.gateway, chat, label, signal, onDelta);
  }

  async listModels(): Promise<{ id: string; owned_by?: string }[]> {
    this.ensureApiKey();
    const response = await this.gateway.send('/v1/models', {
      label: 'List models request',
      fallback: 'New API listModels failed',
      within: 15_000,
    });
    const answer = await response.json();
    // The list may be the answer itself or stand under `data` or `models`. The first array wins,
    // even an empty one; with none the result is empty.
    const listed = [answer, answer?.data, answer?.models].find(Array.isArray) ?? [];
    return listed.filter(isPlainObject).flatMap(({ id, name, owned_by }) => {
      // Takes `id`, or `name` where `id` is blank or missing. An entry with neither is left out.
      const known = [id, name].find((text) => textOf(text)?.trim());
      return known ? [{ id: String(known), owned_by: textOf(owned_by) }] : [];
    });
  }

  /** Tries only once and for a few seconds: the user is waiting for the answer. Fails with status 404 where no list is. */
  async validateKey(): Promise<boolean> {
    this.ensureApiKey();
    // `anyStatus` lets a refusal come back as a response, so the status can be judged below
    // instead of ending in an error.
    const call = { label: '', fallback: '', anyStatus: true, within: 5000 };
    const response = await this.gateway.attempt('/v1/models', call);
    // The status and headers are enough, so the body is given up unread and does not hold the
    // connection.
    await response.body?.cancel();
    // There is nothing that could have refused the key.
    if (response.status === 404) throw new GatewayError('The gateway lists no models', response.status);
    // A web site that is no gateway may answer every address with its front page.
    return response.ok && !response.headers.get('content-type')?.startsWith('text/html');
  }

  /**
   * Gathers the figures from several sources; when the daily figures are refused, the summary is
   * still made from the others.
   */
  async getUsage(): Promise<GatewayUsageSummary> {
    this.ensureApiKey();
    return readUsage(this.gateway);
  }

  /** A number, also when written as text; 0 for anything else. */
  static toNumber(value: unknown): number {
    return extractNumber(value);
  }

  private ensureApiKey(): void {
    if (!this.apiKey) throw new Error('New API key is not configured');
  }
}

/**
 * Gives back the trimmed value, so callers must use the result and not their input: " tts-1 "
 * becomes "tts-1", while undefined, "" and "  " throw the given message.
 */
function required(value: string | undefined, message: string): string {
  const trimmed = value?.trim();
  if (!trimmed) throw new Error(message);
  return trimmed;
}
