import { extname } from 'node:path';
import { ASK_FOR_HDR, fromHdr, isHdr, knowsHdr } from '../../platform/media';
import { type MediaStream, pictureOf, probeMedia } from './probeMedia';
import { runFfmpeg } from './runFfmpeg';

/** How every program reads the colours of these; ffmpeg would leave those of a film as they are. */
const COLOURS: Record<string, string> = {
  // By way of plain colours: from version 7 on FFmpeg would otherwise keep those of the film.
  '.jpg': 'scale,format=gbrp,scale,format=yuvj420p',
  '.webp': 'scale=out_color_matrix=bt601:out_range=tv,format=yuv420p',
};
COLOURS['.jpeg'] = COLOURS['.jpg']!;
const WITHOUT_COLOURS_OF_THEIR_OWN = ['.png', '.gif', '.bmp', '.tif', '.tiff'];

/** Some builds of FFmpeg lack the filter. */
export async function canConvertHdr(): Promise<boolean> {
  return knowsHdr((await runFfmpeg(ASK_FOR_HDR)).stdout.toString());
}

/** Players take these for what HD is usually written in, FFmpeg for what older films are. */
function isHdWithoutName({ codec_name, color_space, height = 0 }: MediaStream): boolean {
  return codec_name === 'h264' && height >= 720 && (!color_space || color_space === 'unknown');
}

/** The filters that give pictures of a film the film's colours, by the ending of the file that takes them. */
export async function stillColours(film: string, still: string): Promise<string[]> {
  const ending = extname(still).toLowerCase();
  const colours = COLOURS[ending];
  if (!colours && !WITHOUT_COLOURS_OF_THEIR_OWN.includes(ending)) return [];
  const picture = pictureOf(await probeMedia(film)) ?? {};
  const { color_transfer, pix_fmt = '' } = picture;
  if (isHdr(color_transfer) && (await canConvertHdr())) {
    return [fromHdr('picture')];
  }
  // Pictures without such a way of writing colours, or with clear parts, are taken over rightly.
  if (!/^yuvj?4/.test(pix_fmt)) return [];
  if (!isHdWithoutName(picture)) return colours ? [colours] : [];
  return ['setparams=colorspace=bt709', colours ?? 'scale,format=gbrp'];
}
