import { join, relative } from 'node:path';
import { toSlashes } from '../../../common/paths';
import { MAX_REFERENCE_IMAGES } from '../../../common/visualSpec';
import { getProjectDir, locateOrderedMedium, type MediaOrder } from '../../projects';
import { NewApiService, type PictureOrder } from '../../remote';
import type { TaskRunContext } from '../../tasks';
import { orderAtGateway } from '../gateway/gatewayOfOrder';
import { orderFromKnownModel } from '../gateway/orderFromKnownModel';
import type { OrderNotes } from '../gateway/orderNotes';
import { NOT_SERVED, orderOnceMoreWithoutPictures } from '../gateway/withoutPictures';
import { keepOlderPicture } from '../keepOlder';
import { modelFor } from '../modelFor';
import { orderFile } from '../orderFile';
import { placeResult } from '../placeResult';
import { readImageAsCompressedDataUrl } from './compressImage';
import { unsupportedReference } from './ephemeralReferences';

export interface ProjectImageRequest {
  prompt: string;
  projectId: string;
  /** Counts in a series only. */
  episodeId?: string;
  /** Empty means the image model of the settings. */
  model?: string;
  /** See `requireGatewayOf`. */
  modelOf?: unknown;
  size: string;
  quality?: string;
  /** Addresses of project assets. */
  referenceImageDataUrls?: string[];
  /** What is said in place of these pictures, should the gateway refuse them. */
  promptWithoutPictures?: string;
  /** A folder below the project's assets, in place of the pictures' own. */
  targetRelativeDir?: string;
  targetFileName?: string;
  nodeId?: string;
}

/**
 * Has the gateway make a picture and writes it into the project. `imagePath` is relative to the project's assets, that
 * of an episode's picture to the project.
 */
export async function generateProjectImage(
  request: ProjectImageRequest,
  context: TaskRunContext,
): Promise<{ imagePath: string; assetUrl: string } & OrderNotes> {
  const { file, address, episodeId } = await placeResult(
    { ...request },
    { mediaDir: 'images', extension: 'png' },
  );
  const { signal } = context;
  const note = await orderFile(context, {
    kind: 'Image',
    file,
    medium: 'image',
    async send() {
      const { prompt, size, quality } = request;
      const referenceImageDataUrls = await loadReferences(request.referenceImageDataUrls ?? [], {
        ...request,
      });
      const model = await modelFor('imageModel', request.model);
      const picture = { prompt, size, quality, signal };
      const order = (fields: Partial<PictureOrder>) =>
        orderAtGateway((gateway) => {
          const service = new NewApiService(gateway.baseUrl, gateway.apiKey);
          return orderFromKnownModel(
            { key: 'imageModel', model, gateway },
            (known) => service.orderImage({ ...picture, ...fields, model: known }),
            context,
          );
        }, request.modelOf);
      const words = referenceImageDataUrls.length > 0 && request.promptWithoutPictures;
      const answer = await orderOnceMoreWithoutPictures(
        () => order({ referenceImageDataUrls }),
        words ? () => order({ prompt: words }) : undefined,
        NOT_SERVED,
      );
      // Within the order: a retry, which only fetches, has kept it already.
      await keepOlderPicture(file);
      return answer;
    },
  });

  const folder = join(getProjectDir(request.projectId), episodeId ? '' : 'assets');
  return { imagePath: toSlashes(relative(folder, file)), assetUrl: address, ...note };
}

function loadReferences(urls: string[], order: MediaOrder): Promise<string[]> {
  return Promise.all(
    urls
      .filter(Boolean)
      .slice(0, MAX_REFERENCE_IMAGES)
      .map(async (url) => {
        if (url.startsWith('data:')) {
          throw new Error(
            'Reference image must be asset:// at task execution; data URLs must be persisted before enqueue',
          );
        }
        if (/^https?:\/\//.test(url)) {
          throw new Error('Reference image must be asset://; remote URLs are not supported');
        }
        if (!url.startsWith('asset://')) throw unsupportedReference(url);
        return readImageAsCompressedDataUrl(await locateOrderedMedium(url, order));
      }),
  );
}
