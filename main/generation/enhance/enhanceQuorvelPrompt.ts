/*
 * Turns a rewrite request into one multimodal chat call and returns the rewritten text. Frames of
 * the source film come first, then the pictures, each as a shrunken JPEG data URL. The texts are
 * built from what could really be read, so their numbering matches the attachments, and the model
 * is chosen after that because only attachments demand vision. An unreadable picture is skipped,
 * whereas an abort, an unset model or an empty reply throws.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AskOf } from '../../../bridge';
import { QUORVEL_MODES } from '../../../common/generation';
import { inScratchFolder } from '../../folders';
import { FfmpegService, withoutDrawing } from '../../media';
import { assetUrlToProjectFilePath, locateOwnMedium } from '../../projects';
import { NewApiService } from '../../remote';
import { getModelSettings, modelService } from '../../settings';
import { withGateway } from '../gateway/openGateway';
import {
  buildEnhanceMessages,
  extractEnhancedPrompt,
  normalizeEnhanceLanguage,
} from './buildEnhanceMessages';

const MAX_FRAMES = 3;
/**
 * Frames and pictures share this limit: with 3 frames there is room for 5 pictures.
 */
const MAX_ATTACHMENTS = 8;
/** Pixels of the longer side: enough for a model to see what is there. */
const PICTURE_EDGE = 768;

/** Has a model rewrite the prompt, looking at the node's media. A picture that cannot be read is left out. */
export async function enhanceQuorvelPrompt(
  request: AskOf<'quorvel.enhancePrompt'>,
  signal: AbortSignal,
): Promise<string> {
  const { mode, enhanceModel, sourceAssetUrl, imageAssetUrls, projectId } = request;
  const locate: Locate = async (url) =>
    projectId ? locateOwnMedium(url, projectId) : assetUrlToProjectFilePath(url);
  const prompt = request.prompt.trim();
  const shows = QUORVEL_MODES[mode].enhanceShows;
  const frames =
    shows.sourceFrames && sourceAssetUrl ? await readSourceFrames(sourceAssetUrl, locate, signal) : [];
  const images = shows.images
    ? await readImages(imageAssetUrls, locate, signal, MAX_ATTACHMENTS - frames.length)
    : [];
  const attachments = [...frames, ...images.map(({ picture }) => picture)];

  // An abort during the last read may have been taken for an unreadable picture, and with no media
  // nothing has looked at the signal yet. This stops the work before a model is asked.
  signal.throwIfAborted();
  const wanted = {
    model: await chooseModel(enhanceModel, attachments.length > 0),
    ...buildEnhanceMessages({
      mode,
      prompt,
      language: normalizeEnhanceLanguage(request.outputLanguage),
      frames: frames.length,
      imageSlots: images.map(({ slot }) => slot),
    }),
    imageDataUrls: attachments,
    signal,
  };
  const reply = await withGateway(({ baseUrl, apiKey }) =>
    new NewApiService(baseUrl, apiKey).chatCompletionMultimodal(wanted),
  );
  const enhanced = extractEnhancedPrompt(mode, reply).trim();
  // A blank reply becomes an error, so the caller never receives an empty prompt as a success.
  if (!enhanced) throw new Error('Enhancement returned empty');
  return enhanced;
}

type Locate = (url: string) => Promise<string>;

/**
 * Returns the frames as data URLs, so nothing needs the scratch files afterwards. A film that
 * cannot be located gives an empty list, and the rewrite goes on without it.
 */
async function readSourceFrames(
  sourceAssetUrl: string,
  locate: Locate,
  signal: AbortSignal,
): Promise<string[]> {
  return inScratchFolder('tessaloom-quorvel-pe-', async (folder) => {
    const video = await locate(sourceAssetUrl);
    const ffmpeg = new FfmpegService();
    // An unknown length counts as 0, for which frameTimes gives the single time 0, so the opening
    // picture is still tried.
    const duration = await ffmpeg.getDuration(video).catch(() => 0);
    const rotation = await ffmpeg.getVideoRotation(video).catch(() => 0);
    const frames: string[] = [];
    for (const [index, time] of frameTimes(duration).entries()) {
      // Each frame is tried by itself: one that fails does not cost the others.
      const picture = await unlessUnreadable(signal, async () => {
        const file = join(folder, `frame-${index}.jpg`);
        await ffmpeg.extractFrame(video, time, file, rotation);
        return imageFileToJpegDataUrl(file);
      });
      if (picture) frames.push(picture);
    }
    return frames;
  }).catch((error) => {
    // An abort thrown inside the folder's callback lands here too. It has to go on to the caller
    // instead of passing for a film without frames.
    signal.throwIfAborted();
    console.warn('[quorvel-pe]', error);
    return [];
  });
}

/** Spread over the film, and never its very first or last picture: those are often black. */
export function frameTimes(duration: number): number[] {
  // Written as a negation so that NaN, which fails every comparison, also ends up here.
  if (!(duration >= 0.2)) return [0];
  // One frame for each full second, from 1 up to the limit. A film of 2.4 s gets 2, at 0.8 s and
  // 1.6 s.
  const count = Math.min(MAX_FRAMES, Math.max(1, Math.floor(duration)));
  return Array.from({ length: count }, (_, index) => (duration * (index + 1)) / (count + 1));
}

/** Each picture with the number of its slot, by which the prompt calls it. */
async function readImages(
  urls: readonly (string | null)[],
  locate: Locate,
  signal: AbortSignal,
  most: number,
) {
  const images: { slot: number; picture: string }[] = [];
  for (const [slot, url] of urls.entries()) {
    // The slot counts empty and unreadable entries too, so later pictures keep their numbers. Only
    // pictures that were read use up room.
    if (!url || images.length >= most) continue;
    const picture = await unlessUnreadable(signal, async () => imageFileToJpegDataUrl(await locate(url)));
    if (picture) images.push({ slot, picture });
  }
  return images;
}

async function unlessUnreadable(
  signal: AbortSignal,
  read: () => Promise<string>,
): Promise<string | undefined> {
  // Stands outside the try, since the catch below would turn the abort into a skipped picture.
  signal.throwIfAborted();
  try {
    // The await matters: a promise returned without it would reject past this catch.
    return await read();
  } catch (error) {
    console.warn('[quorvel-pe]', error);
    return undefined;
  }
}

export async function imageFileToJpegDataUrl(file: string): Promise<string> {
  const { default: sharp } = await import('sharp');
  // The stored orientation is applied before resizing, and transparency is laid on white because
  // JPEG has none. The picture keeps its proportions: 3000x1500 becomes 768x384.
  const jpeg = await sharp(await withoutDrawing(await readFile(file)))
    .autoOrient()
    .flatten({ background: 'white' })
    .resize({ width: PICTURE_EDGE, height: PICTURE_EDGE, fit: 'inside', withoutEnlargement: true })
    .jpeg({ quality: 85 })
    .toBuffer();
  return `data:image/jpeg;base64,${jpeg.toString('base64')}`;
}

/** A model that only reads will do when there is nothing to see. */
async function chooseModel(wantedModel: string | undefined, hasPictures: boolean): Promise<string> {
  const settings = await getModelSettings();
  const chosen = (key: 'visionModel' | 'chatModel') => modelService.resolveModelSetting(key, settings);
  // The model named in the request wins, even with pictures; a blank name counts as none. The chat
  // model is only looked up when there are no pictures.
  const model =
    wantedModel?.trim() || (await chosen('visionModel')) || (hasPictures ? '' : await chosen('chatModel'));
  if (model) return model;
  const kind = hasPictures ? 'vision' : 'vision or chat';
  throw new Error(`Please configure a ${kind} model in Settings for Quorvel prompt enhance`);
}
