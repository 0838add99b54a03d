import type { AskOf } from '../../bridge';
import {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  toReferenceArgs,
} from '../generation';
import { assertSafePathSegment, setCharacterAnchorStatus, setLocationVariantAnchorStatus } from '../projects';
import { taskQueueService } from '../tasks';
import { requireSeriesProject } from './requireSeriesProject';

type CharacterAnchorRequest = AskOf<'series:generateCharacterAnchor'>;
type LocationAnchorRequest = AskOf<'series:generateLocationAnchor'>;

/** Has the reference picture of a character made; the task puts it into the character when it ends. */
export async function generateCharacterAnchor(request: CharacterAnchorRequest): Promise<string> {
  const { projectId, characterId, prompt, referenceImageDataUrls = [] } = request;
  await requireSeriesProject(projectId);
  if (!characterId) throw new Error('characterId is required');
  await setCharacterAnchorStatus(projectId, characterId, 'generating', prompt);
  let stored: string[] = [];
  try {
    const references = await persistReferenceImagesForTask(projectId, referenceImageDataUrls);
    stored = references.ephemeralReferenceImageUrls;
    return taskQueueService.enqueue('generate-image', {
      ...buildCharacterAnchorImageRequest(request),
      ...toReferenceArgs(references),
    });
  } catch (error) {
    await cleanupEphemeralReferenceImages(stored);
    // No task will end that could say so, and while it is being made nobody can ask for it again.
    await setCharacterAnchorStatus(projectId, characterId, 'failed').catch(() => undefined);
    throw error;
  }
}

/** The same for one time of day of a location. */
export async function generateLocationAnchor(request: LocationAnchorRequest): Promise<string> {
  const { projectId, locationId, timeVariantId } = request;
  await requireSeriesProject(projectId);
  if (!locationId || !timeVariantId) throw new Error('locationId and timeVariantId are required');
  assertSafePathSegment(timeVariantId, 'id');
  const location = await setLocationVariantAnchorStatus(projectId, locationId, timeVariantId, 'generating');
  // Its picture would be paid for and shown nowhere.
  if (!location.timeVariants.some(({ id }) => id === timeVariantId)) {
    throw new Error('Location variant not found');
  }
  try {
    return taskQueueService.enqueue('generate-image', buildLocationAnchorImageRequest(request));
  } catch (error) {
    await setLocationVariantAnchorStatus(projectId, locationId, timeVariantId, 'failed').catch(
      () => undefined,
    );
    throw error;
  }
}

export function buildCharacterAnchorImageRequest(request: CharacterAnchorRequest) {
  const { projectId, characterId, prompt, model, size, quality, label } = request;
  return {
    prompt,
    projectId,
    model: model ?? '',
    size: size ?? '1024x1536',
    quality: quality ?? 'high',
    targetRelativeDir: 'anchors/characters',
    targetFileName: `${characterId}.jpg`,
    anchorKind: 'character',
    characterId,
    label: label ?? `Anchor · ${characterId}`,
    source: 'series',
  };
}

export function buildLocationAnchorImageRequest(request: LocationAnchorRequest) {
  const { projectId, locationId, timeVariantId, prompt, model, size, quality, label } = request;
  return {
    prompt,
    projectId,
    model: model ?? '',
    size: size ?? '1024x1024',
    quality: quality ?? 'high',
    targetRelativeDir: 'anchors/locations',
    targetFileName: `${locationId}-${timeVariantId}.jpg`,
    anchorKind: 'location',
    locationId,
    timeVariantId,
    label: label ?? `Anchor · ${locationId}`,
    source: 'series',
  };
}
