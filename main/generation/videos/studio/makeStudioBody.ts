/*
 * Turns the arguments of a studio order into the request body for the remote workflow. Data runs
 * one way: the request is parsed, its media are located and checked against the mode, then
 * uploaded, and the resulting addresses are compiled into fields for one workflow node. The checks
 * come before the uploads, so a refused request leaves nothing in the storage. The kind of the
 * source found by the check steers the upload, which cuts a piece out of a video but not out of an
 * image.
 */
import { basename } from 'node:path';
import { prettifyError } from 'zod';
import {
  QUORVEL_MAX_REFERENCE_IMAGES,
  QUORVEL_MAX_SEGMENT_SECONDS,
  type QuorvelStudioRequest,
  QuorvelStudioValidationError,
  quorvelSecondsFromFrames,
  quorvelStudioRequestSchema,
  validateQuorvelStudioRequest,
} from '../../../../common/generation';
import { QUORVEL_STUDIO_MODEL_ID } from '../../../../common/settings';
import { OssService, uploadContentType } from '../../../account';
import { locateOrderedMedium, type MediaOrder } from '../../../projects';
import { withSourcePiece } from '../batches/withSourcePiece';
import { uploadAssets } from '../uploadAssets';
import { compileStudioFields } from './compileStudioFields';

/** The node of the remote workflow that reads the fields. */
const STUDIO_NODE_ID = '22';

/** A film of the studio, made or changed in one of its modes, as the remote workflow takes it. */
export async function makeStudioBody(
  args: Record<string, unknown>,
  signal: AbortSignal,
): Promise<Record<string, unknown>> {
  // On failure `data` is undefined and the throw on the next line ends the order with all schema
  // problems in one readable text.
  const { data: request, error } = quorvelStudioRequestSchema.safeParse(args.quorvelStudio);
  if (error) throw new Error(prettifyError(error));
  // Must stay ahead of the upload, which needs both the verdict and the kind found here.
  const sourceKind = await checkMedia(request, args);
  const media = await uploadMedia(request, args, sourceKind, signal);
  const { prompt, width, height, length, fps } = request;
  // A numeric `args.duration` wins; without one the length in frames is converted to seconds.
  return {
    prompt,
    width,
    height,
    duration: typeof args.duration === 'number' ? args.duration : quorvelSecondsFromFrames(length, fps),
    nodeInfoList: Object.entries(compileStudioFields(request, media)).map(([fieldName, fieldValue]) => ({
      nodeId: STUDIO_NODE_ID,
      fieldName,
      fieldValue,
      description: fieldName,
    })),
    instanceType: 'plus',
    usePersonalQueue: false,
  };
}

/** Raises what the mode lacks, before anything is uploaded. Answers the kind of the source. */
async function checkMedia(request: QuorvelStudioRequest, order: MediaOrder): Promise<MediaKind | null> {
  const { mode, prompt, sourceAssetUrl, referenceVideoAssetUrl, imageAssetUrls } = request;
  const [sourceKind, referenceVideoKind] = [
    await kindOf(sourceAssetUrl, order),
    await kindOf(referenceVideoAssetUrl, order),
  ];
  // Empty slots are dropped for the loop and the count below, while the validator still gets the
  // full list with its nulls.
  const images = imageAssetUrls.filter((url) => url !== null);
  for (const url of images) {
    if ((await kindOf(url, order)) === 'video') {
      throw new Error(`Quorvel Studio image slot must be an image file: ${url}`);
    }
  }
  // The source segment is not passed on, so this call judges the mode and its media but not the
  // bounds of a piece.
  validateQuorvelStudioRequest({
    mode,
    prompt,
    sourceAssetUrl,
    sourceKind,
    referenceVideoAssetUrl,
    referenceVideoKind,
    imageAssetUrls,
  });
  // Filled slots are counted, not slots: six pictures exceed a limit of five, five pictures and a
  // null do not.
  if (images.length > QUORVEL_MAX_REFERENCE_IMAGES) {
    throw new QuorvelStudioValidationError(
      'TOO_MANY_REFERENCE_IMAGES',
      `Quorvel Director supports at most ${QUORVEL_MAX_REFERENCE_IMAGES} reference images`,
    );
  }
  return sourceKind;
}

async function uploadMedia(
  request: QuorvelStudioRequest,
  order: MediaOrder,
  sourceKind: MediaKind | null,
  signal: AbortSignal,
) {
  const { sourceAssetUrl, sourceSegment, referenceVideoAssetUrl, imageAssetUrls } = request;
  // Truthy just for a project video with a segment, and then it holds that segment. A web address
  // is not cut and falls through to `uploadOf`.
  const piece = sourceKind === 'video' && sourceAssetUrl?.startsWith('asset://') && sourceSegment;
  // With a piece the source is left out here, so the whole film is not uploaded for its sake. If
  // the same film is also the reference, it still goes up whole under that role.
  const uploads = await uploadAssets(
    order,
    [piece ? null : sourceAssetUrl, referenceVideoAssetUrl, ...imageAssetUrls],
    upload,
    signal,
  );
  const uploadOf = (field: string, url: string | null) => {
    const uploaded = url && uploads.get(url);
    if (url && !uploaded?.startsWith('https://')) throw new Error(`${field} missing OSS upload`);
    return uploaded || null;
  };
  // Runs over the unfiltered list so that the slot number in an error is the one of the request;
  // the nulls are removed in the answer, where [a, null, b] becomes [a, b].
  const imageUrls = imageAssetUrls.map((url, slot) => uploadOf(`imageAssetUrls[${slot}]`, url));
  // The piece goes through the same `upload`, and its address replaces that of the whole film.
  const sourceUrl = piece
    ? await withSourcePiece(
        await locateOrderedMedium(String(sourceAssetUrl), order),
        piece,
        QUORVEL_MAX_SEGMENT_SECONDS,
        upload,
      )
    : uploadOf('sourceAssetUrl', sourceAssetUrl);
  return {
    sourceVideoUrl: sourceKind === 'video' ? sourceUrl : null,
    referenceVideoUrl: uploadOf('referenceVideoAssetUrl', referenceVideoAssetUrl),
    imageUrls: imageUrls.filter((url) => url !== null),
  };
}

function upload(file: string): Promise<string> {
  const storage = new OssService();
  return mediaKindOf(file) === 'video'
    ? storage.uploadVideo(file, `${QUORVEL_STUDIO_MODEL_ID}/videos`)
    : storage.uploadFile(file, QUORVEL_STUDIO_MODEL_ID);
}

type MediaKind = 'image' | 'video';

async function kindOf(address: string | null, order: MediaOrder): Promise<MediaKind | null> {
  return address ? mediaKindOf(await locateOrderedMedium(address, order)) : null;
}

/**
 * Takes the part before the slash, so `image/png` gives `image`, while `audio/wav` is refused with
 * the bare file name.
 */
function mediaKindOf(file: string): MediaKind {
  const [kind] = uploadContentType(file).split('/');
  if (kind === 'image' || kind === 'video') return kind;
  throw new Error(`Unsupported Quorvel Studio media type for ${basename(file)}`);
}
