import type { AskOf } from '../../bridge';
import { assertSafePathSegment, setCharacterAnchorStatus, setLocationVariantAnchorStatus } from '../projects';
import {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  taskQueueService,
  toReferenceArgs,
} from '../tasks';
import { requireSeriesProject } from './requireSeriesProject';

/** Has the reference picture of a character made; the task puts it into the character when it ends. */
export async function generateCharacterAnchor(
  request: AskOf<'series:generateCharacterAnchor'>,
): Promise<string> {
  const { projectId, characterId, prompt, model, size, quality, label } = request;
  await requireSeriesProject(projectId);
  if (!characterId) throw new Error('characterId is required');
  await setCharacterAnchorStatus(projectId, characterId, 'generating', prompt);
  let stored: string[] = [];
  try {
    const pictures = request.referenceImageDataUrls ?? [];
    const references = await persistReferenceImagesForTask(projectId, pictures);
    stored = references.ephemeralReferenceImageUrls;
    return taskQueueService.enqueue('generate-image', {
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
      ...toReferenceArgs(references),
    });
  } catch (error) {
    await cleanupEphemeralReferenceImages(stored);
    // No task will end that could say so.
    await setCharacterAnchorStatus(projectId, characterId, 'failed').catch(() => undefined);
    throw error;
  }
}

/** The same for one time of day of a location. */
export async function generateLocationAnchor(
  request: AskOf<'series:generateLocationAnchor'>,
): Promise<string> {
  const { projectId, locationId, timeVariantId, prompt, model, size, quality, label } = request;
  await requireSeriesProject(projectId);
  if (!locationId || !timeVariantId) throw new Error('locationId and timeVariantId are required');
  assertSafePathSegment(timeVariantId, 'id');
  const location = await setLocationVariantAnchorStatus(projectId, locationId, timeVariantId, 'generating');
  if (!location.timeVariants.some(({ id }) => id === timeVariantId)) {
    throw new Error('Location variant not found');
  }
  try {
    return taskQueueService.enqueue('generate-image', {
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
    });
  } catch (error) {
    await setLocationVariantAnchorStatus(projectId, locationId, timeVariantId, 'failed').catch(
      () => undefined,
    );
    throw error;
  }
}
