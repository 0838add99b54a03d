import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { basename, extname, join } from 'node:path';
import { isPlainObject } from '../../../common/json';
import { inScratchFolder } from '../../folders';
import { FfmpegService } from '../../media';
import { request } from '../request';
import { saveBody } from '../saveBody';
import type { GatewayRequests } from './GatewayRequests';
import { emptyAnswer, readOrderAnswer, readOrderBytes } from './placeOrder';
import { readRefusal } from './readError';
import { type MadeFile, readMadeFile } from './readMadeFile';

export interface SpeechOrder {
  text: string;
  voice: string;
  model: string;
  /** "wav" or "mp3" */
  format: string;
  signal?: AbortSignal;
}

/** Has a text spoken. The sound comes with the answer, as it is or in JSON, or lies at an address. */
export async function orderSpeech(
  gateway: GatewayRequests,
  { text, voice, model, format, signal }: SpeechOrder,
): Promise<MadeFile> {
  const body = { model, input: text, voice, response_format: format };
  const call = { isOrder: true, label: 'TTS request', fallback: 'New API TTS failed', signal };
  const response = await gateway.post('/v1/audio/speech', body, call);
  if (!response.headers.get('content-type')?.includes('application/json')) {
    return { bytes: await readOrderBytes(response) };
  }
  const answer = await readOrderAnswer(response);
  const { data, audio, url } = isPlainObject(answer) ? answer : {};
  const made = readMadeFile(data, audio, url);
  if (!made) throw emptyAnswer(answer, 'New API TTS returned an unexpected JSON payload');
  return made;
}

/** Fetches speech that lies at an address. */
export async function downloadSpeech({ root }: GatewayRequests, url: string, file: string): Promise<void> {
  const response = await request(url, { within: 5 * 60_000, ledBy: root });
  if (!response.ok) {
    throw await readRefusal(response, 'Failed to download synthesized audio');
  }
  await saveBody(response, file);
}

/** A sound or film as the WAV file that speech recognition takes. */
export async function readAsWav(source: string): Promise<[bytes: Uint8Array<ArrayBuffer>, name: string]> {
  if (extname(source).toLowerCase() === '.wav')
    return [new Uint8Array(await readFile(source)), basename(source)];
  // Other users of this machine can neither listen nor stand in the way.
  return inScratchFolder('tessaloom-speech-', async (folder) => {
    const wav = join(folder, `${Date.now()}-${randomUUID()}.wav`);
    await new FfmpegService().convertToWav(source, wav).catch((error) => {
      throw new Error(`FFmpeg conversion failed: ${error.message}`);
    });
    return [new Uint8Array(await readFile(wav)), basename(wav)];
  });
}
