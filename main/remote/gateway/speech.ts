import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { convertToWav } from '../../media';
import { request } from '../request';
import { GatewayError, readError } from './GatewayRequests';

/** The sound in an answer: as it is, or as JSON with its data or its address. */
export async function readSpeech(response: Response): Promise<Buffer> {
  if (!response.headers.get('content-type')?.includes('application/json')) {
    return Buffer.from(await response.arrayBuffer());
  }
  const { data, audio, url } = (await response.json()) ?? {};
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

/** A sound or film as the WAV file that speech recognition takes. */
export async function readAsWav(source: string): Promise<[bytes: Uint8Array<ArrayBuffer>, name: string]> {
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
