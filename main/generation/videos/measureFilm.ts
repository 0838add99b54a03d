import { join } from 'node:path';
import { inScratchFolder } from '../../folders';
import { FfmpegService } from '../../media';
import { locateOrderedMedium, type MediaOrder } from '../../projects';
import { request, saveBody } from '../../remote';
import { NotDownloaded } from '../gateway/gatewayJobs';

/** As large as a film can be that a model takes. */
const MOST_BYTES = 500 * 1024 * 1024;
const ANSWER_MS = 30_000;

/** The length in seconds of a sound or film that an order names. */
export async function measureFilm(address: string, order: MediaOrder): Promise<number> {
  const ffmpeg = new FfmpegService();
  const measure = async (file: string) => (await ffmpeg.getVideoInfo(file)).duration;
  if (!/^https?:/i.test(address)) return measure(await locateOrderedMedium(address, order));
  // FFmpeg would follow the address anywhere, also into the user's own network.
  return inScratchFolder('tl-measure-', async (folder) => {
    const file = join(folder, 'film');
    const wishes = { publicOnly: true, headersWithin: ANSWER_MS, maxBytes: MOST_BYTES };
    const response = await request(address, wishes);
    if (!response.ok) throw new NotDownloaded(`HTTP ${response.status}`, response.status);
    await saveBody(response, file);
    return measure(file);
  });
}
