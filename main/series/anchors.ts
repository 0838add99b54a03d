import { existsSync } from 'node:fs';
import type { AskOf } from '../../bridge';
import { type AnchorStatus, keepFace, type SeriesCharacter, type SeriesLocation } from '../../common/series';
import { UNFINISHED } from '../../common/tasks';
import { withKeyedLock } from '../../platform/files';
import {
  cleanupEphemeralReferenceImages,
  persistReferenceImagesForTask,
  REFERENCES_NEW_EACH_TIME,
  tasksOfAnchor,
  toReferenceArgs,
} from '../generation';
import {
  assertSafePathSegment,
  locateOwnMedium,
  readSeriesCharacter,
  readSeriesLocation,
  setCharacterAnchorStatus,
  setLocationVariantAnchorStatus,
} from '../projects';
import { paidOrderOf, taskQueueService } from '../tasks';
import { requireSeriesProject } from './requireSeriesProject';

type CharacterAnchorRequest = AskOf<'series:generateCharacterAnchor'>;
type LocationAnchorRequest = AskOf<'series:generateLocationAnchor'>;
type AnchorArgs = ReturnType<
  typeof buildCharacterAnchorImageRequest | typeof buildLocationAnchorImageRequest
>;

/** Has the reference picture of a character made; the task puts it into the character when it ends. */
export async function generateCharacterAnchor(request: CharacterAnchorRequest): Promise<string> {
  const { projectId, characterId, prompt, keepsFace, referenceImageDataUrls = [] } = request;
  await requireSeriesProject(projectId);
  if (!characterId) throw new Error('characterId is required');
  const setStatus = (status: AnchorStatus) => setCharacterAnchorStatus(projectId, characterId, status);
  const portrait = keepsFace ? await findPortrait(projectId, characterId) : undefined;
  const anchor = buildCharacterAnchorImageRequest(
    portrait ? { ...request, prompt: keepFace(prompt) } : request,
  );
  return orderAnchor(anchor, setStatus, [portrait ?? '', ...referenceImageDataUrls]);
}

/** The same for one time of day of a location. */
export async function generateLocationAnchor(request: LocationAnchorRequest): Promise<string> {
  const { projectId, locationId, timeVariantId } = request;
  await requireSeriesProject(projectId);
  if (!locationId || !timeVariantId) throw new Error('locationId and timeVariantId are required');
  assertSafePathSegment(timeVariantId, 'id');
  const location = await readSeriesLocation(projectId, locationId);
  // Its picture would be paid for and shown nowhere.
  if (!location.timeVariants.some(({ id }) => id === timeVariantId)) {
    throw new Error('Location variant not found');
  }
  return orderAnchor(buildLocationAnchorImageRequest(request), (status) =>
    setLocationVariantAnchorStatus(projectId, locationId, timeVariantId, status),
  );
}

/** The present picture, if it is there and the project's own: anybody may have written the address into the card. */
async function findPortrait(projectId: string, characterId: string): Promise<string | undefined> {
  const { anchorImageUrl = '' } = await readSeriesCharacter(projectId, characterId);
  if (!anchorImageUrl.startsWith('asset://')) return undefined;
  const file = await locateOwnMedium(anchorImageUrl, projectId).catch(() => undefined);
  return file && existsSync(file) ? anchorImageUrl : undefined;
}

/**
 * Orders a picture unless it is being made already: two presses at once pay for one. What the last order of the same
 * picture has paid for and not brought home is fetched.
 */
function orderAnchor(
  anchor: AnchorArgs,
  setStatus: (status: AnchorStatus) => Promise<unknown>,
  pictures: readonly string[] = [],
): Promise<string> {
  return whileOrdering(anchor, async () => {
    const tasks = tasksOfAnchor(anchor);
    if (tasks.some(({ status }) => UNFINISHED.includes(status))) throw new Error('anchorUnderWay');
    await setStatus('generating');
    let stored: string[] = [];
    try {
      const references = await persistReferenceImagesForTask(anchor.projectId, pictures);
      stored = references.ephemeralReferenceImageUrls;
      const args = { ...anchor, ...toReferenceArgs(references) };
      const paid = paidOrderOf(tasks.at(-1), args, REFERENCES_NEW_EACH_TIME);
      return taskQueueService.enqueue('generate-image', args, { paid });
    } catch (error) {
      await cleanupEphemeralReferenceImages(stored);
      // No task will end that could say so.
      await setStatus('failed').catch(() => undefined);
      throw error;
    }
  });
}

function whileOrdering<Result>(
  { projectId, targetRelativeDir, targetFileName }: AnchorArgs,
  work: () => Promise<Result>,
): Promise<Result> {
  return withKeyedLock(`anchor:${projectId}/${targetRelativeDir}/${targetFileName}`, work);
}

/**
 * A picture whose task is gone, deleted with the queue or left on another machine, is on its way for ever: nobody could
 * order it again. So it has failed.
 */
export async function settleCharacterAnchor(
  projectId: string,
  character: SeriesCharacter,
): Promise<SeriesCharacter> {
  const { id: characterId, anchorStatus } = character;
  const anchor = buildCharacterAnchorImageRequest({ projectId, characterId, prompt: '' });
  if (anchorStatus !== 'generating' || isUnderWay(anchor)) return character;
  return whileOrdering(anchor, async () => {
    const now = await readSeriesCharacter(projectId, characterId);
    if (now.anchorStatus !== 'generating' || isUnderWay(anchor)) return now;
    return setCharacterAnchorStatus(projectId, characterId, 'failed');
  });
}

export async function settleLocationAnchors(
  projectId: string,
  location: SeriesLocation,
): Promise<SeriesLocation> {
  const { id: locationId } = location;
  const isLost = (from: SeriesLocation, timeVariantId: string, anchor: AnchorArgs) =>
    from.timeVariants.some(({ id, anchorStatus }) => id === timeVariantId && anchorStatus === 'generating') &&
    !isUnderWay(anchor);
  let settled = location;
  // Agents write locations, too, and may leave the list out.
  for (const { id: timeVariantId } of location.timeVariants ?? []) {
    const anchor = buildLocationAnchorImageRequest({ projectId, locationId, timeVariantId, prompt: '' });
    if (!isLost(settled, timeVariantId, anchor)) continue;
    settled = await whileOrdering(anchor, async () => {
      const now = await readSeriesLocation(projectId, locationId);
      if (!isLost(now, timeVariantId, anchor)) return now;
      return setLocationVariantAnchorStatus(projectId, locationId, timeVariantId, 'failed');
    });
  }
  return settled;
}

function isUnderWay(anchor: AnchorArgs): boolean {
  return !taskQueueService.isOpen || tasksOfAnchor(anchor, UNFINISHED).length > 0;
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
