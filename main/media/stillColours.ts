import { extname } from 'node:path';
import { ASK_FOR_HDR, fromHdr, isHdr, knowsHdr } from '../../platform/media';
import { pictureOf, probeMedia } from './probeMedia';
import { runFfmpeg } from './runFfmpeg';

/** How every program reads the colours of these; ffmpeg would leave those of a film as they are. */
const COLOURS: Record<string, string> = {
  '.jpg': 'scale=out_color_matrix=bt601:out_range=pc,format=yuvj420p',
  '.webp': 'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p',
};
COLOURS['.jpeg'] = COLOURS['.jpg']!;
const WITHOUT_COLOURS_OF_THEIR_OWN = ['.png', '.gif', '.bmp', '.tif', '.tiff'];

/** Some builds of FFmpeg lack the filter. */
export async function canConvertHdr(): Promise<boolean> {
  return knowsHdr((await runFfmpeg(ASK_FOR_HDR)).stdout.toString());
}

/** The filters that give pictures of a film the film's colours, by the ending of the file that takes them. */
export async function stillColours(film: string, still: string): Promise<string[]> {
  const ending = extname(still).toLowerCase();
  const colours = COLOURS[ending];
  if (!colours && !WITHOUT_COLOURS_OF_THEIR_OWN.includes(ending)) return [];
  const { color_transfer, pix_fmt = '' } = pictureOf(await probeMedia(film)) ?? {};
  if (isHdr(color_transfer) && (await canConvertHdr())) {
    return [fromHdr('picture')];
  }
  // Pictures without such a way of writing colours, or with clear parts, are taken over rightly.
  return colours && /^yuvj?4/.test(pix_fmt) ? [colours] : [];
}
