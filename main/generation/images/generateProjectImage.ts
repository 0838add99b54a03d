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
import { getSettings, modelService, resolveLocalNewApiKey, resolveNewApiCredentials } from '../../settings';
import { openGateway } from '../gateway/openGateway';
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
  /** See `ImageGenerationRequest`: a picture that was made, but not fetched, before a restart. */
  madeAt?: unknown;
  onMade?(address: string): void;
  signal?: AbortSignal;
}

/**
 * Has the gateway make a picture and writes it into the project. `imagePath` is relative to the project's assets, that
 * of an episode's picture to the project.
 */
export async function generateProjectImage(
  request: ProjectImageRequest,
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

  const references = await loadReferences(request.referenceImageDataUrls ?? []);
  const { baseUrl, apiKey } = await openGateway();
  const model =
    request.model?.trim() ||
    (await modelService.resolveModelSetting('imageModel', (await getSettings()).newApi));
  await new NewApiService(baseUrl, apiKey).generateImage({
    prompt: request.prompt,
    size: request.size,
    model,
    quality: request.quality,
    referenceImageDataUrls: references,
    targetDir: output.outputDir,
    targetFileName: fileName,
    madeAt: request.madeAt,
    onMade: request.onMade,
    signal: request.signal,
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
