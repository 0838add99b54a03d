import { randomUUID } from 'node:crypto';
import { stat } from 'node:fs/promises';
import { Agent } from 'node:https';
import { extname, normalize } from 'node:path';
import type OSS from 'ali-oss';
import { messageOf } from '../../common/errors';
import { proxyAgentFor } from '../../platform/network';
import { lookupHost, request } from '../remote';
import { type StsCredentialManager, stsCredentialManager } from './StsCredentialManager';
import { withUploadable } from './withUploadable';

const UPLOAD_CONTENT_TYPES: Record<string, string> = {
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.webp': 'image/webp',
  '.bmp': 'image/bmp',
  '.gif': 'image/gif',
  '.mp4': 'video/mp4',
  '.webm': 'video/webm',
  '.mov': 'video/quicktime',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.m4a': 'audio/mp4',
  '.aac': 'audio/aac',
  '.flac': 'audio/flac',
  '.json': 'application/json',
};
const IMAGES = ['.png', '.jpg', '.jpeg', '.webp', '.bmp'];
const FILES = [...IMAGES, '.mp3', '.wav', '.m4a', '.aac', '.flac', '.json'];
const VIDEOS = ['.mp4', '.mov', '.webm'];

/** A JPEG of the film after one second, 480 pixels wide. */
const VIDEO_COVER_SNAPSHOT_PROCESS = 'video/snapshot,t_1000,f_jpg,w_480,m_fast';
const SIGNED_FOR_SEC = 3600;
/** Holds what remote models are to read. */
const OWN_FOLDER = 'tessaloom';
const REQUEST_MS = 30_000;
/** In bytes a millisecond. A slower connection gets no film through. */
const SLOWEST_UPLOAD = 100;
const RENEW_MS = 300_000;

const httpsAgent = new Agent({ keepAlive: true, lookup: lookupHost });

/** The account's cloud storage: uploads local files and answers addresses that remote models can read for an hour. */
export class OssService {
  constructor(private readonly credentials: StsCredentialManager = stsCredentialManager) {}

  uploadImage(path: string): Promise<string> {
    return this.uploadFileWithCredentials(path, 'video-reference', IMAGES);
  }

  uploadFile(path: string, folder = 'video-reference'): Promise<string> {
    return this.uploadFileWithCredentials(path, folder, FILES);
  }

  uploadVideo(path: string, folder = 'motion-replicate/videos'): Promise<string> {
    return this.uploadFileWithCredentials(path, folder, VIDEOS);
  }

  /** Uploads to exactly this key. */
  async putObject(localPath: string, key: string, options: { contentType?: string } = {}): Promise<string> {
    const client = await this.connect();
    const type = options.contentType ?? uploadContentType(localPath);
    const { size } = await stat(localPath);
    // For the connection, then for the answer: the second runs while a film goes up, which takes minutes from home.
    const limits: unknown = [REQUEST_MS, REQUEST_MS + size / SLOWEST_UPLOAD];
    await client.put(key, normalize(localPath), {
      headers: { 'Content-Type': type },
      timeout: limits as number,
    });
    return client.signatureUrl(key, { expires: SIGNED_FOR_SEC });
  }

  async signUrl(key: string, expiresSeconds = SIGNED_FOR_SEC): Promise<string> {
    return (await this.connect()).signatureUrl(key, { expires: expiresSeconds });
  }

  /** The same address, readable for another hour, when it was signed here; any other stays as it is. */
  async renewUrl(address: string): Promise<string> {
    const { searchParams, pathname } = URL.canParse(address) ? new URL(address) : new URL('none:');
    if (!searchParams.has('OSSAccessKeyId') || !pathname.startsWith(`/${OWN_FOLDER}/`)) return address;
    const renewed = await this.signUrl(decodeURIComponent(pathname.slice(1)));
    const withoutQuery = (url: string) => url.split('?')[0];
    return withoutQuery(renewed) === withoutQuery(address) ? renewed : address;
  }

  /** For a film the address is that of a still frame. */
  async signCoverThumbnailUrl(key: string, kind: string, expiresSeconds = SIGNED_FOR_SEC): Promise<string> {
    const process = kind === 'video' ? { process: VIDEO_COVER_SNAPSHOT_PROCESS } : {};
    return (await this.connect()).signatureUrl(key, { expires: expiresSeconds, ...process });
  }

  async readObjectText(key: string): Promise<string> {
    const response = await request(await this.signUrl(key), { within: REQUEST_MS });
    if (!response.ok) throw new Error(`Failed to read OSS object: ${key} (${response.status})`);
    return response.text();
  }

  static async testConnection(): Promise<{ success: boolean; message: string }> {
    try {
      const { bucket, region } = await new OssService().credentials.getCredentials();
      return { success: true, message: `Connected to bucket "${bucket}" in ${region}` };
    } catch (error) {
      return { success: false, message: messageOf(error, 'Unknown error') };
    }
  }

  private async uploadFileWithCredentials(path: string, folder: string, allowed: string[]): Promise<string> {
    // First of all, since "sign in" matters more to the user than what is wrong with the file.
    await this.credentials.getCredentials();
    return withUploadable(path, allowed, (file) => {
      const name = `${Date.now()}-${randomUUID()}${extname(file).toLowerCase()}`;
      return this.putObject(file, `${OWN_FOLDER}/${folder}/${name}`);
    });
  }

  private async connect(): Promise<OSS> {
    const { region, bucket, endpoint, ...keys } = await this.credentials.getCredentials();
    // A large package that the start need not wait for.
    const { default: Client } = await import('ali-oss');
    const host = (endpoint || `${region}.aliyuncs.com`).replace(/^\w+:\/\//, '');
    return new Client({
      region,
      bucket,
      ...(endpoint && { endpoint }),
      ...libraryKeys(keys),
      secure: true,
      httpsAgent: (await proxyAgentFor(`https://${host}`)) ?? httpsAgent,
      timeout: REQUEST_MS,
      retryMax: 3,
      refreshSTSToken: async () => libraryKeys(await this.credentials.getCredentials()),
      refreshSTSTokenInterval: RENEW_MS,
    } as OSS.Options);
  }
}

function libraryKeys(keys: { accessKeyId: string; accessKeySecret: string; securityToken: string }) {
  return {
    accessKeyId: keys.accessKeyId,
    accessKeySecret: keys.accessKeySecret,
    stsToken: keys.securityToken,
  };
}

export function uploadContentType(path: string): string {
  return UPLOAD_CONTENT_TYPES[extname(path).toLowerCase()] ?? 'application/octet-stream';
}
