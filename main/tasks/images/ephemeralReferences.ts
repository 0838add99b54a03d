import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { buildProjectAssetUrl } from '../../../common/assets';
import type { BackgroundTask } from '../../../common/tasks';
import { writeFileAtomic } from '../../../platform/files';
import { assertSafeProjectId, getProjectDir, resolveAssetUrlToPath } from '../../projects';
import { compressReferenceImageDataUrl } from './compressImage';

export const MAX_REFERENCE_IMAGES = 4;

/** Begins the file name of a picture that lives only as long as its task. */
const PREFIX = '__tl-ai-img-ref-tmp-';
/** Folder of such pictures in projects of older versions. */
const LEGACY_FOLDER = '.staging-refs';

interface TaskReferences {
  referenceImageUrls: string[];
  ephemeralReferenceImageUrls: string[];
}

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
  try {
    for (const url of urls.filter(Boolean).slice(0, MAX_REFERENCE_IMAGES)) {
      const isStored = url.startsWith('asset://');
      const reference = isStored ? url : await storeReference(projectId, url);
      referenceImageUrls.push(reference);
      if (!isStored) ephemeralReferenceImageUrls.push(reference);
    }
  } catch (error) {
    await cleanupEphemeralReferenceImages(ephemeralReferenceImageUrls);
    throw error;
  }
  return { referenceImageUrls, ephemeralReferenceImageUrls };
}

async function storeReference(projectId: string, url: string): Promise<string> {
  if (!url.startsWith('data:image/')) throw unsupportedReference(url);
  assertSafeProjectId(projectId);
  const fileName = `${PREFIX}${randomUUID()}.jpg`;
  const jpeg = await compressReferenceImageDataUrl(url);
  await writeFileAtomic(join(getProjectDir(projectId), 'assets', 'images', fileName), jpeg);
  return buildProjectAssetUrl({ projectId, mediaDir: 'images', fileName });
}

export function unsupportedReference(url: string): Error {
  return new Error(`Unsupported reference image URL: ${url.slice(0, 48)}`);
}

/** Deletes the stored pictures among the addresses; others are never touched, and nothing here fails. */
export async function cleanupEphemeralReferenceImages(urls: readonly string[]): Promise<void> {
  for (const url of urls.filter(isEphemeralReference)) {
    try {
      await rm(await resolveAssetUrlToPath(url), { force: true });
    } catch {}
  }
}

/** How the arguments of a task name its pictures; the two functions below read them. */
export function toReferenceArgs(references: TaskReferences): BackgroundTask['args'] {
  const { referenceImageUrls, ephemeralReferenceImageUrls } = references;
  return {
    ...(referenceImageUrls.length > 0 && { referenceImageDataUrls: referenceImageUrls }),
    ...(ephemeralReferenceImageUrls.length > 0 && { ephemeralReferenceImageUrls }),
  };
}

/** The addresses of the pictures that a task refers to. */
export function readReferenceImageUrls(args: BackgroundTask['args']): string[] {
  const { referenceImageDataUrls: list, referenceImageDataUrl: single } = args;
  return texts(Array.isArray(list) ? list : [single]);
}

/** The stored pictures that go when the task ends. */
export function ephemeralReferencesOf(args: BackgroundTask['args']): string[] {
  const named = texts(args.ephemeralReferenceImageUrls);
  return named.length > 0 ? named : readReferenceImageUrls(args).filter(isEphemeralReference);
}

function isEphemeralReference(url: string): boolean {
  // Neither name holds a sign that an address would encode.
  const segments = url.startsWith('asset://') ? url.split('/') : [];
  return segments.at(-1)?.startsWith(PREFIX) || segments.includes(LEGACY_FOLDER);
}

function texts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string' && item !== '') : [];
}
