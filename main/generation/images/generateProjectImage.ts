import { randomUUID } from 'node:crypto';
import { join, relative } from 'node:path';
import { toSlashes } from '../../../common/paths';
import {
  assetUrlToProjectFilePath,
  getProjectDir,
  resolveCanvasMediaFileName,
  resolveCanvasMediaOutput,
} from '../../projects';
import { NewApiService } from '../../remote';
import { getSettings, modelService } from '../../settings';
import type { TaskRunContext } from '../../tasks';
import { withGateway } from '../gateway/openGateway';
import { orderFile } from '../orderFile';
import { readImageAsCompressedDataUrl } from './compressImage';
import { MAX_REFERENCE_IMAGES, unsupportedReference } from './ephemeralReferences';

export interface ProjectImageRequest {
  prompt: string;
  projectId: string;
  /** Counts in a series only. */
  episodeId?: string;
  /** Empty means the image model of the settings. */
  model?: string;
  size: string;
  quality?: string;
  /** Addresses of project assets. */
  referenceImageDataUrls?: string[];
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
): Promise<{ imagePath: string; assetUrl: string }> {
  const { projectId, episodeId, targetRelativeDir, targetFileName, nodeId } = request;
  const output = await resolveCanvasMediaOutput({
    projectId,
    episodeId,
    mediaDir: 'images',
    targetRelativeDir,
  });
  const fileName =
    resolveCanvasMediaFileName({ targetFileName, nodeId, extension: 'png' }) ??
    `${Date.now()}-${randomUUID()}.png`;
  if (/[/\\]/.test(fileName) || ['.', '..'].includes(fileName)) throw new Error('Invalid asset path');

  const { signal } = context;
  await orderFile(context, {
    file: join(output.outputDir, fileName),
    medium: 'image',
    async send() {
      const { prompt, size, quality } = request;
      const referenceImageDataUrls = await loadReferences(request.referenceImageDataUrls ?? []);
      const model =
        request.model?.trim() ||
        (await modelService.resolveModelSetting('imageModel', (await getSettings()).newApi));
      return withGateway(({ baseUrl, apiKey }) =>
        new NewApiService(baseUrl, apiKey).orderImage({
          prompt,
          size,
          model,
          quality,
          referenceImageDataUrls,
          signal,
        }),
      );
    },
    fetch: (url, temporary) =>
      withGateway(({ baseUrl, apiKey }) =>
        new NewApiService(baseUrl, apiKey).downloadPicture(url, temporary, signal),
      ).then(() => undefined),
  });

  const folder = join(getProjectDir(projectId), output.episodeId ? '' : 'assets');
  const imagePath = toSlashes(relative(folder, join(output.outputDir, fileName)));
  return { imagePath, assetUrl: output.buildAssetUrl(fileName) };
}

function loadReferences(urls: string[]): Promise<string[]> {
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
        return readImageAsCompressedDataUrl(assetUrlToProjectFilePath(url));
      }),
  );
}
