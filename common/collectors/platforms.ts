/** The platforms whose posts can be collected, in the order of the window's switch. */
export const SOCIAL_PLATFORMS = {
  xhs: {
    /** The field that names a post in lists and results. */
    key: 'noteId',
    /** The platform's own domain: what holds it is an address, anything else an id. */
    domain: 'xiaohongshu.com',
    home: 'https://www.xiaohongshu.com/',
  },
  douyin: { key: 'awemeId', domain: 'douyin.com', home: 'https://www.douyin.com/' },
  channels: { key: 'exportId', domain: 'weixin.qq.com', home: 'https://channels.weixin.qq.com/' },
  kuaishou: { key: 'photoId', domain: 'kuaishou.com', home: 'https://www.kuaishou.com/' },
  bilibili: { key: 'key', domain: 'bilibili.com', home: 'https://www.bilibili.com/' },
} as const;

export type SocialPlatform = keyof typeof SOCIAL_PLATFORMS;
export type PostKey = (typeof SOCIAL_PLATFORMS)[SocialPlatform]['key'];

export const SOCIAL_PLATFORM_IDS = Object.keys(SOCIAL_PLATFORMS) as SocialPlatform[];

export const DOUYIN_LIVE_HOST = 'live.douyin.com';
/** The number of a live room in its address. */
export const DOUYIN_LIVE_ROOM = /live\.douyin\.com\/(\d+)/i;
