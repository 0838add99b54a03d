import { createHash, randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { buildProjectAssetUrl } from '../../../common/assets';
import type { BackgroundTask } from '../../../common/tasks';
import { MAX_REFERENCE_IMAGES } from '../../../common/visualSpec';
import { writeFileAtomic } from '../../../platform/files';
import {
  assertSafeProjectId,
  assetUrlToProjectFilePath,
  getProjectDir,
  resolveInWorkspace,
} from '../../projects';
import { compressReferenceImageDataUrl } from './compressImage';

/** Begins the file name of a picture that lives only as long as its task. */
export const EPHEMERAL_REFERENCE_IMAGE_PREFIX = '__tl-ai-img-ref-tmp-';
/** Folder of such pictures in projects of older versions. */
const LEGACY_STAGING_SEGMENT = '.staging-refs';

interface TaskReferences {
  referenceImageUrls: string[];
  ephemeralReferenceImageUrls: string[];
  /** Tells the same pictures by what they are, wherever they were stored for a task. */
  referencesHash: string;
}

/** The arguments that differ between two orders with the same pictures. */
export const REFERENCES_NEW_EACH_TIME = ['referenceImageDataUrls', 'ephemeralReferenceImageUrls'];

/**
 * Stores the pictures that a window sent along, so that the task holds addresses only. Answers all addresses in
 * order and, apart, those of the stored ones, which go when the task ends.
 */
export async function persistReferenceImagesForTask(
  projectId: string,
  urls: readonly string[],
): Promise<TaskReferences> {
  const referenceImageUrls: string[] = [];
  const ephemeralReferenceImageUrls: string[] = [];
  const pictures = urls.filter(Boolean).slice(0, MAX_REFERENCE_IMAGES);
  try {
    for (const url of pictures) {
      const isStored = url.startsWith('asset://');
      const reference = isStored ? url : await storeReference(projectId, url);
      referenceImageUrls.push(reference);
      if (!isStored) ephemeralReferenceImageUrls.push(reference);
    }
  } catch (error) {
    await cleanupEphemeralReferenceImages(ephemeralReferenceImageUrls);
    throw error;
  }
  const referencesHash = createHash('sha256').update(pictures.join('\n')).digest('hex');
  return { referenceImageUrls, ephemeralReferenceImageUrls, referencesHash };
}

async function storeReference(projectId: string, url: string): Promise<string> {
  if (!url.startsWith('data:image/')) throw unsupportedReference(url);
  assertSafeProjectId(projectId);
  const fileName = `${EPHEMERAL_REFERENCE_IMAGE_PREFIX}${randomUUID()}.jpg`;
  const [, jpeg = ''] = (await compressReferenceImageDataUrl(url)).split(',');
  const file = resolveInWorkspace(getProjectDir(projectId), 'assets', 'images', fileName);
  await writeFileAtomic(file, Buffer.from(jpeg, 'base64'));
  return buildProjectAssetUrl({ projectId, mediaDir: 'images', fileName });
}

export function unsupportedReference(url: string): Error {
  return new Error(`Unsupported reference image URL: ${url.slice(0, 48)}`);
}

/** Deletes the stored pictures among the addresses; others are never touched, and nothing here fails. */
export async function cleanupEphemeralReferenceImages(urls: readonly string[]): Promise<void> {
  for (const url of urls.filter(isLegacyEphemeralAssetUrl)) {
    try {
      await rm(assetUrlToProjectFilePath(url), { force: true });
    } catch {}
  }
}

/** How the arguments of a task name its pictures; the two functions below read them. */
export function toReferenceArgs(references: TaskReferences): BackgroundTask['args'] {
  const { referenceImageUrls, ephemeralReferenceImageUrls, referencesHash } = references;
  return {
    ...(referenceImageUrls.length > 0 && { referenceImageDataUrls: referenceImageUrls, referencesHash }),
    ...(ephemeralReferenceImageUrls.length > 0 && { ephemeralReferenceImageUrls }),
  };
}

/** The addresses of the pictures that a task refers to. */
export function readReferenceImageDataUrls(args: BackgroundTask['args']): string[] {
  const { referenceImageDataUrls: list, referenceImageDataUrl: single } = args;
  return texts(Array.isArray(list) ? list : [single]);
}

/** The stored pictures that go when the task ends. */
export function resolveEphemeralReferenceImageUrlsForCleanup(args: BackgroundTask['args']): string[] {
  const named = texts(args.ephemeralReferenceImageUrls);
  return named.length > 0 ? named : readReferenceImageDataUrls(args).filter(isLegacyEphemeralAssetUrl);
}

// Neither name holds a sign that an address would encode.

export function isEphemeralReferenceAssetUrl(url: string): boolean {
  return url.startsWith('asset://') && url.split('/').at(-1)!.startsWith(EPHEMERAL_REFERENCE_IMAGE_PREFIX);
}

/** As above, and those that older versions stored. */
export function isLegacyEphemeralAssetUrl(url: string): boolean {
  const isStaged = url.startsWith('asset://') && url.split('/').includes(LEGACY_STAGING_SEGMENT);
  return isStaged || isEphemeralReferenceAssetUrl(url);
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string' && item !== '') : [];
}
