/*
 * Orders a film from the gateway and asks how far it is. The order is posted once and yields a
 * task id; a status question puts that id into its address and reduces the answer to a status, an
 * address and an error text. Nothing is kept between the two, so the caller holds the id and
 * decides when to ask again.
 */
import { maskSecrets } from '../../../common/secrets';
import { normalizePollResponse } from '../../../common/tasks';
import type { GatewayRequests } from './GatewayRequests';

export interface VideoGenerationOptions {
  images?: string[];
  image?: string;
  size?: string;
  duration?: number;
  width?: number;
  height?: number;
  fps?: number;
  seed?: number;
  n?: number;
  response_format?: string;
  metadata?: object;
}

export interface VideoTaskStatus {
  status: string;
  url?: string;
  error?: string;
}

/** Starts the making of a film; `readVideoStatus` tells how far it is. */
export async function orderVideo(
  gateway: GatewayRequests,
  prompt: string,
  model: string,
  options: VideoGenerationOptions,
): Promise<{ taskId: string }> {
  const { images, image, size, duration, width, height, fps, seed, n, response_format, metadata } = options;
  const chosen = { size, duration, width, height, fps, n, response_format, metadata };
  // The list goes before the single picture: with images ['a'] and image 'b' only the list is
  // sent, with an empty list the single one.
  const body = {
    model,
    prompt,
    ...(images?.length ? { images } : image && { image }),
    // A size or length of 0 means none was chosen, a seed of 0 is one.
    ...Object.fromEntries(Object.entries(chosen).filter(([, value]) => value)),
    ...(seed !== undefined && { seed }),
  };
  const pictures = images?.length ?? (image ? 1 : 0);
  const summary = { model, prompt: prompt.length, images: pictures, duration, width, height, fps };
  console.info('[gateway] video request:', summary);
  const response = await gateway.post('/v1/video/generations', body, {
    label: 'Video generation request',
    fallback: 'New API video generation failed',
  });
  const { url, status, ok, headers } = response;
  console.info('[gateway] video answer:', { url, status, ok, type: headers.get('content-type') });
  // An answer of null has no task_id either, and ends in the error below instead of a TypeError.
  const taskId = (await response.json())?.task_id;
  if (!taskId) throw new Error('New API video generation response did not include task_id');
  return { taskId: String(taskId) };
}

export async function readVideoStatus(gateway: GatewayRequests, taskId: string): Promise<VideoTaskStatus> {
  // An id such as "a/b" becomes "a%2Fb" and stays one part of the path.
  const response = await gateway.send(`/v1/video/generations/${encodeURIComponent(taskId)}`, {
    label: 'Video status request',
    fallback: 'New API video status request failed',
  });
  const { status = 'unknown', url, error } = normalizePollResponse(await response.json());
  return { status, url, error: error && maskSecrets(error.message) };
}
