import { stat } from 'node:fs/promises';
import { extname } from 'node:path';
import { isProjectSlug } from '../../../common/assets';
import { messageOf } from '../../../common/errors';
import { isPlainObject, textOf, tryParseJson } from '../../../common/json';
import { SEEDVR2_MODEL_ID } from '../../../common/settings';
import { ASPECT_RATIOS, RESOLUTIONS, resolveVideoSizeForDimensions } from '../../../common/visualSpec';
import { OssService } from '../../account';
import { locateOrderedMedium } from '../../projects';
import { knownGatewaySource } from '../../settings';
import { readImageAsCompressedDataUrl } from '../images/compressImage';

const IMAGE_TYPES = ['.png', '.jpg', '.jpeg', '.webp'];
const MOST_IMAGE_MB = 20;

type TaskArgs = Record<string, unknown>;

/** A film from a description, with pictures, a film or a sound to start from. */
export async function makeFilmBody(args: TaskArgs, signal: AbortSignal): Promise<TaskArgs> {
  const storage = new OssService();
  const [prompt, images, videoUrl, audioUrl] = await Promise.all([
    renewNamedMedia(textOf(args.prompt)),
    collectImages(args, signal),
    uploadVideo(args),
    storage.renewUrl(textOf(args.audioUrl) ?? ''),
  ]);
  const size = sizeOf(args);
  const number = [args.number, isPlainObject(args.metadata) ? args.metadata.number : undefined].find(
    (count) => typeof count === 'number',
  );
  return {
    prompt,
    negativePrompt: args.negativePrompt,
    images,
    videoUrl,
    audioUrl,
    duration: secondsToOrder(args.duration),
    seed: args.seed,
    resolution: args.resolution || '720p',
    ratio: args.ratio || '16:9',
    ...size,
    ...(number !== undefined && { metadata: { number } }),
  };
}

/**
 * The same film from words alone, where pictures lie in the order itself: some gateways refuse these. Nothing where the
 * order brings no words for it, and for one that the user has sent off again.
 */
export function makeBodyWithoutPictures(
  body: TaskArgs,
  { promptWithoutPictures, retryOf }: TaskArgs,
): TaskArgs | undefined {
  const { images } = body;
  const holdsPictures = Array.isArray(images) && images.some((image) => String(image).startsWith('data:'));
  if (!holdsPictures || !promptWithoutPictures || retryOf) return undefined;
  return { ...body, prompt: promptWithoutPictures, images: [] };
}

/** The model reads nothing but the film, and refuses an order without a prompt. */
export async function makeUpscaleBody(args: TaskArgs): Promise<TaskArgs> {
  const film = await uploadVideo(args);
  if (!film) throw new Error(`${SEEDVR2_MODEL_ID} requires a source video`);
  return { prompt: Math.floor(Math.random() * 36).toString(36), videoUrl: film };
}

/**
 * On the beat a shot may last 4.37 s, and most services make whole seconds only. The account's makes any length. What is
 * hardly more than whole counts as whole.
 */
function secondsToOrder(duration: unknown): unknown {
  const seconds = Number(duration) || 5;
  return knownGatewaySource() === 'local' ? Math.max(1, Math.ceil(seconds - 0.01)) : duration || seconds;
}

/** Agents write "1080P"; what is no known size or shape follows from the frame itself. */
function sizeOf({ width, height, ratio, resolution }: TaskArgs) {
  if (typeof width !== 'number' || typeof height !== 'number' || !width || !height) return undefined;
  return resolveVideoSizeForDimensions(
    width,
    height,
    ASPECT_RATIOS.find((known) => known === ratio),
    RESOLUTIONS.find((known) => known === textOf(resolution)?.toLowerCase()),
  );
}

/** A talking film names its picture and its sound in the prompt, by addresses that last an hour. */
async function renewNamedMedia(prompt = ''): Promise<string> {
  const named = tryParseJson(prompt);
  if (!isPlainObject(named)) return prompt;
  const [image, audio] = [textOf(named.image), textOf(named.audio)];
  if (!image || !audio) return prompt;
  const storage = new OssService();
  return JSON.stringify({
    ...named,
    image: await storage.renewUrl(image),
    audio: await storage.renewUrl(audio),
  });
}

async function uploadVideo(args: TaskArgs): Promise<string | undefined> {
  const film = textOf(args.videoUrl)?.trim();
  if (!film) return undefined;
  const storage = new OssService();
  return isWebAddress(film)
    ? storage.renewUrl(film)
    : storage.uploadVideo(await locateOrderedMedium(film, args));
}

/** Each by an address in the cloud storage; where that takes none, the picture itself. */
async function collectImages(args: TaskArgs, signal: AbortSignal): Promise<string[]> {
  const { imageUrls: addresses } = args;
  const storage = new OssService();
  const images: string[] = [];
  let hasStorage = true;
  for (const address of Array.isArray(addresses) ? addresses.filter(textOf) : []) {
    signal.throwIfAborted();
    if (isWebAddress(address)) {
      images.push(await storage.renewUrl(address));
      continue;
    }
    const file = await locateImage(address, args);
    const url: string | undefined = hasStorage
      ? await storage.uploadImage(file).catch(noteNoStorage)
      : undefined;
    // The next one would only wait as long for nothing.
    hasStorage = url !== undefined;
    images.push(url ?? (await readImageAsCompressedDataUrl(file)));
  }
  return images;
}

function noteNoStorage(error: unknown): undefined {
  console.warn('[video] No cloud storage for pictures:', messageOf(error));
}

async function locateImage(address: string, args: TaskArgs): Promise<string> {
  if (!address.startsWith('asset://')) return locateOrderedMedium(address, args);
  const [, projectId = ''] = /^asset:\/\/([^/?#]*)/.exec(address) ?? [];
  if (!isProjectSlug(decodeURIComponent(projectId))) throw new Error('Invalid project slug');
  const file = await locateOrderedMedium(address, args);
  const extension = extname(file).toLowerCase();
  if (!IMAGE_TYPES.includes(extension)) {
    throw new Error(`Unsupported image format: ${extension || 'unknown'}`);
  }
  const found = await stat(file);
  if (!found.isFile()) throw new Error('Reference image must be a file');
  if (found.size > MOST_IMAGE_MB * 1024 * 1024) {
    throw new Error(`Reference image exceeds ${MOST_IMAGE_MB}MB`);
  }
  return file;
}

function isWebAddress(address: string): boolean {
  return /^https?:\/\//.test(address);
}
