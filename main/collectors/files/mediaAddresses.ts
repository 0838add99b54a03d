import type { SocialPlatform } from '../../../common/collectors';
import { isPrivateAddress } from '../../../platform/network';
import { serviceConfig } from '../../service-config';

/** Where each platform keeps its films and pictures; names below these belong to them. */
const MEDIA_HOSTS: Record<SocialPlatform, readonly string[]> = {
  xhs: ['xhscdn.com', 'xhscdn.net', 'xiaohongshu.com'],
  douyin: [
    'douyin.com',
    'douyinvod.com',
    'douyinpic.com',
    'douyincdn.com',
    'douyinliving.com',
    'idouyinvod.com',
    'amemv.com',
    'snssdk.com',
    'zjcdn.com',
    'byteimg.com',
    'pstatp.com',
  ],
  channels: ['video.qq.com', 'tc.qq.com', 'weixin.qq.com', 'qpic.cn', 'wxqcloud.qq.com'],
  kuaishou: [
    'kuaishou.com',
    'kwaicdn.com',
    'kwimgs.com',
    'yximgs.com',
    'gifshow.com',
    'ndcimgs.com',
    'kwai.net',
  ],
  // The last is a general one, from which many sites are served.
  bilibili: ['bilivideo.com', 'bilivideo.cn', 'hdslb.com', 'biliapi.net', 'akamaized.net'],
};

export function isMediaHost(platform: SocialPlatform, host: string): boolean {
  const hosts = serviceConfig().mediaHosts[platform] ?? MEDIA_HOSTS[platform];
  return hosts.some((domain) => host === domain || host.endsWith(`.${domain}`));
}

/** The address in its normal form, if it leads to a file of the platform. Pages name these addresses. */
export function assertMediaUrl(platform: SocialPlatform, address: string): string {
  const text = platform === 'xhs' ? withHttps('xhs', address) : address.trim();
  if (!URL.canParse(text)) {
    throw new Error(platform === 'channels' ? `Invalid media URL: ${address}` : 'Invalid media URL');
  }
  const url = new URL(text);
  assertHttps(url);
  const host = url.hostname.toLowerCase();
  if (platform === 'bilibili' && isLocalHost(host)) throw new Error(`Blocked media host: ${host}`);
  if (!isMediaHost(platform, host)) throw new Error(`Unsupported media host: ${host}`);
  return url.href;
}

export function assertHttps({ protocol }: URL): void {
  if (protocol !== 'https:') throw new Error('Only HTTPS media URLs are supported');
}

/** Pages leave the scheme out, or name the older one, for files that can be had safely. */
export function withHttps(platform: SocialPlatform, address: string): string {
  const text = address.trim().replace(/^\/\//, 'https://');
  if (!URL.canParse(text)) return text;
  const { protocol, hostname } = new URL(text);
  return protocol === 'http:' && isMediaHost(platform, hostname) ? text.replace(/^http:/i, 'https:') : text;
}

function isLocalHost(host: string): boolean {
  const address = host.replace(/^\[|\]$/g, '');
  if (address === 'localhost' || address.endsWith('.local') || address === '::1') return true;
  return /^\d{1,3}(\.\d{1,3}){3}$/.test(address) && isPrivateAddress(address);
}
