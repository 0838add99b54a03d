/*
 * Asks a gateway short questions to learn whether it takes the key and answers as expected. Each
 * validating method for a service describes its request as a Probe. The private `probe` then
 * checks key and address, sends the request, judges the answer and turns what is thrown into a
 * result. A full run does this for four services in turn and leaves the sound file and the project
 * folder to its caller.
 */
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { messageOf } from '../../../common/errors';
import { textOf } from '../../../common/json';
import type { AppSettings, PreflightReport, ProbeResult } from '../../../common/settings';
import { withoutQuotedMedia } from '../../../platform/agents';
import { maskSecrets } from '../../../platform/secrets';
import { type RequestOptions, RequestTimeout, request } from '../../remote';
import { normalizeNewApiBaseUrl } from '../baseUrl';
import { validateProjectStructure } from './validateProjectStructure';

/**
 * Goes to each request by itself, not to a whole run.
 */
const PREFLIGHT_TIMEOUT_MS = 10_000;

type Fields = Record<string, unknown>;

/**
 * Method, headers and body reach the request unchanged; `probe` splits off the other fields first.
 */
interface Probe extends Pick<RequestOptions, 'method' | 'headers' | 'body'> {
  path: string;
  /** "<name> validation failed" begins every text of this probe. */
  name: string;
  /** Why there is nothing to ask, if so. */
  skipped?: string;
  /** What is wrong with an accepted answer, if anything. */
  judge?: (response: Response) => string | undefined | Promise<string | undefined>;
}

/** Tests one gateway and key by short requests, and a project folder. No probe fails: each answers what it found. */
export class PreflightValidationService {
  readonly validateProjectStructure = validateProjectStructure;

  constructor(private readonly within = PREFLIGHT_TIMEOUT_MS) {}

  validateTts(apiKey: string, baseUrl: string, model?: string): Promise<ProbeResult> {
    // The text stands under both `text` and `input`, for gateways that read one or the other. A
    // model left undefined drops out of the JSON.
    const body = { model, text: '测试', input: '测试', voice: 'Cherry', response_format: 'wav' };
    return this.probe(apiKey, baseUrl, {
      path: '/audio/speech',
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      name: 'TTS',
      // A status of 200 is not enough: an answer of `application/json` passes none of the three
      // checks and is reported with its type. A missing header reads as "" and is reported as
      // `unknown`.
      judge({ headers }) {
        const type = headers.get('content-type')?.toLowerCase() ?? '';
        const isSound = type.startsWith('audio/') || type.includes('octet-stream') || type.includes('wav');
        return isSound ? undefined : `TTS validation returned unexpected content-type: ${type || 'unknown'}`;
      },
    });
  }

  async validateAsr(
    apiKey: string,
    baseUrl: string,
    testAudioPath: string | undefined,
    model?: string,
  ): Promise<ProbeResult> {
    // A file that cannot be read counts like a path that was not given: the probe is skipped, and
    // the text says which of the two it was.
    const sound = testAudioPath ? await readFile(testAudioPath).catch(() => undefined) : undefined;
    const form = new FormData();
    // A form would turn undefined into the word "undefined", hence the empty text.
    form.set('model', model ?? '');
    form.set('response_format', 'verbose_json');
    if (testAudioPath && sound) form.set('file', new Blob([new Uint8Array(sound)]), basename(testAudioPath));
    const missing = testAudioPath
      ? `test audio not found at ${testAudioPath}`
      : 'no test audio path provided';
    // Sets no Content-Type, unlike the speech probe: the type of a form names a boundary that is
    // made when the body is encoded.
    return this.probe(apiKey, baseUrl, {
      path: '/audio/transcriptions',
      method: 'POST',
      body: form,
      skipped: sound ? undefined : missing,
      name: 'ASR',
      // An empty text passes, since a test sound need not hold any words. A body that is not JSON
      // throws, which `probe` reports.
      async judge(response) {
        const { text } = ((await response.json()) ?? {}) as Fields;
        return typeof text === 'string' ? undefined : 'ASR validation returned no transcription text';
      },
    });
  }

  /**
   * Reads the model list instead of ordering a picture: a good result tells that key and address
   * work, not that a picture can be made.
   */
  validateImageGen(apiKey: string, baseUrl: string): Promise<ProbeResult> {
    return this.probe(apiKey, baseUrl, { path: '/models', name: 'Image' });
  }

  validateVideoGen(apiKey: string, baseUrl: string): Promise<ProbeResult> {
    return this.probe(apiKey, baseUrl, { path: '/models', name: 'Video' });
  }

  /** One probe after the other. */
  async runAllPreflights({ newApi }: AppSettings, apiKey: string): Promise<PreflightReport> {
    const baseUrl = newApi.baseUrl ?? '';
    // The awaits run in the order written. Speech recognition gets no path here, so it comes out
    // as skipped unless the key or the address fails first.
    const services = {
      tts: await this.validateTts(apiKey, baseUrl, newApi.ttsModel),
      asr: await this.validateAsr(apiKey, baseUrl, undefined, newApi.asrModel),
      imageGen: await this.validateImageGen(apiKey, baseUrl),
      videoGen: await this.validateVideoGen(apiKey, baseUrl),
    };
    // No folder is looked at here; a caller that has one overwrites `project`.
    return { services, project: { structureValid: true, errors: [] }, timestamp: new Date().toISOString() };
  }

  /**
   * The order of the checks decides what is told: a blank key first, then a bad address, then the
   * reason for skipping. With a blank key and no test audio, the answer is about the key.
   */
  private async probe(apiKey: string, baseUrl: string, probe: Probe): Promise<ProbeResult> {
    if (!apiKey.trim()) return { valid: false, error: 'New API key is not configured' };
    const { path, name, skipped, judge, ...call } = probe;
    const fallback = `${name} validation failed`;
    const start = Date.now();
    try {
      const base = normalizeNewApiBaseUrl(baseUrl);
      if (skipped) return { valid: false, skipped: true, error: `${name} validation skipped: ${skipped}` };
      const auth = { value: `Bearer ${apiKey.trim()}`, origin: base };
      const response = await request(base + path, { ...call, auth, ledBy: base, within: this.within });
      // Taken before the body is read for judging, so that this reading does not count.
      const latencyMs = Date.now() - start;
      // A probe without `judge` is content with any successful status.
      const error = response.ok
        ? await judge?.(response)
        : await readError(response, `${fallback} with status ${response.status}`);
      // The sound itself is of no use.
      if (!response.bodyUsed) await response.body?.cancel();
      return error ? { valid: false, error, latencyMs } : { valid: true, latencyMs };
    } catch (error) {
      const reason = maskSecrets(messageOf(error, fallback));
      // A timeout alone gets the name of the probe in front, as in "TTS validation failed: request
      // timed out after 30ms". Other reasons stand by themselves.
      return { valid: false, error: error instanceof RequestTimeout ? `${fallback}: ${reason}` : reason };
    }
  }
}

/**
 * Looks for the gateway's own words in `error.message`, `message` and `msg`, in that order: {
 * "msg": "blocked" } gives "blocked". JSON with none of them gives the fallback.
 */
async function readError(response: Response, fallback: string): Promise<string> {
  const body = await response.text().catch(() => '');
  try {
    const answer = JSON.parse(body);
    const told = textOf(answer?.error?.message) ?? textOf(answer?.message) ?? textOf(answer?.msg);
    return maskSecrets(withoutQuotedMedia(told ?? fallback));
  } catch {
    // A body that is not JSON is shown as it is; an empty one ends here too and gives the
    // fallback.
    return maskSecrets(withoutQuotedMedia(body.trim())) || fallback;
  }
}
