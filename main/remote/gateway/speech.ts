import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, extname, join } from 'node:path';
import { writeFileAtomic } from '../../../platform/files';
import { FfmpegService } from '../../media';
import { request } from '../request';
import { GatewayError, readError } from './GatewayRequests';

const ASR_TEMP_DIR = join(tmpdir(), 'tessaloom', 'newapi');

/** Keeps the sound in an answer: as it is, or as JSON with its data or its address. */
export async function saveAudioResponse(response: Response, file: string): Promise<void> {
  await writeFileAtomic(file, await readAudio(response));
}

async function readAudio(response: Response): Promise<Buffer> {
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
  const wav = join(ASR_TEMP_DIR, `${Date.now()}-${randomUUID()}.wav`);
  try {
    await new FfmpegService().convertToWav(source, wav).catch((error) => {
      throw new Error(`FFmpeg conversion failed: ${error.message}`);
    });
    return [new Uint8Array(await readFile(wav)), basename(wav)];
  } finally {
    await rm(wav, { force: true });
  }
}
