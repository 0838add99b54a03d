/** One job in a window of its own. */
export interface ToolWindow {
  /** On the window's frame and in the market of tools. */
  title: { zh: string; en: string };
  size: { width: number; height: number; minWidth?: number; minHeight?: number };
  /** The member of `appBridge.tools` that opens it; its channel is "tools:" and this name. */
  opener?: string;
  /** What banners of the home page and the market call it, where that differs. */
  link?: { id?: string; zh?: string; en?: string };
}

const SMALL = { width: 900, height: 700 };
const LARGE = { width: 1200, height: 800, minWidth: 900, minHeight: 600 };

/** Every tool window by its route, in the order of the market. */
export const TOOL_WINDOWS = {
  'image-splitter': {
    title: { zh: '图片分割工具', en: 'Image Splitter' },
    size: SMALL,
    opener: 'openImageSplitter',
    link: { zh: '图片分割' },
  },
  'prompt-gallery': {
    title: { zh: 'GPT Image 2 提示词图库', en: 'GPT Image 2 Prompt Gallery' },
    size: LARGE,
    opener: 'openPromptGallery',
    link: { zh: 'GPT Image 2 提示词', en: 'Prompt Gallery' },
  },
  'lip-sync-video': {
    title: { zh: '口播视频生成', en: 'Lip Sync Video' },
    size: SMALL,
    opener: 'openLipSyncVideo',
  },
  'motion-replicate': {
    title: { zh: '动作复刻', en: 'Motion Replicate' },
    size: SMALL,
    opener: 'openMotionReplicate',
  },
  'ai-video-edit': {
    title: { zh: 'AI 视频编辑', en: 'AI Video Edit' },
    size: SMALL,
    opener: 'openAiVideoEdit',
  },
  'mini-classroom': {
    title: { zh: '小课堂', en: 'Mini Classroom' },
    size: { width: 1100, height: 750 },
    opener: 'openMiniClassroom',
  },
  'asr-tool': {
    title: { zh: '语音转字幕', en: 'ASR Tool' },
    size: { width: 1200, height: 800 },
    opener: 'openAsrTool',
  },
  'keyframe-extractor': {
    title: { zh: '视频拉片', en: 'Video Vudezi' },
    size: LARGE,
    opener: 'openKeyframeExtractor',
    link: { id: 'video-vudezi' },
  },
  'social-collect': {
    title: { zh: '社媒采集', en: 'Social Collect' },
    size: LARGE,
    opener: 'openSocialCollect',
  },
  // Opened by its address alone.
  'zeravuraru-preview': { title: { zh: '成片预览', en: 'Film Preview' }, size: LARGE },
} as const satisfies Record<string, ToolWindow>;

export type ToolRoute = keyof typeof TOOL_WINDOWS;

/** The members of `appBridge.tools` that the table names. */
export type ToolOpener = Extract<(typeof TOOL_WINDOWS)[ToolRoute], { opener: string }>['opener'];

export const TOOL_ROUTES = Object.keys(TOOL_WINDOWS) as ToolRoute[];

/** The tools that the user opens, with the names of their openers. */
export const TOOL_OPENERS = TOOL_ROUTES.flatMap((route) => {
  const window: (typeof TOOL_WINDOWS)[ToolRoute] = TOOL_WINDOWS[route];
  return 'opener' in window ? [{ route, opener: window.opener }] : [];
});

/** What links of the home page call the tool. */
export function linkIdOf(route: ToolRoute): string {
  const { link }: ToolWindow = TOOL_WINDOWS[route];
  return link?.id ?? route;
}

export function isToolRoute(route: string): route is ToolRoute {
  return Object.hasOwn(TOOL_WINDOWS, route);
}

/** An older address of one platform's collector. */
const MOVED: Record<string, string> = { 'xhs-downloader': 'social-collect?platform=xhs' };

/** The tool that a window's route leads to, and what it carries: "/prompt-gallery?promptId=3". Nothing for other pages. */
export function readToolRoute(address: string): { route: ToolRoute; query: URLSearchParams } | undefined {
  const [path = '', carried = ''] = address.split('?');
  const place = path.split('/')[1] ?? '';
  const [route = '', query] = (MOVED[place] ?? `${place}?${carried}`).split('?');
  return isToolRoute(route) ? { route, query: new URLSearchParams(query) } : undefined;
}
