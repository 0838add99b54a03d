import { IPC_CHANNELS } from '../../bridge';
import { createWindow, type Window, type WindowOptions } from '../../platform/desktop';
import { WINDOW_BACKGROUND } from './mainWindow';

type ToolKey =
  | 'image-splitter'
  | 'prompt-gallery'
  | 'lip-sync-video'
  | 'motion-replicate'
  | 'ai-video-edit'
  | 'mini-classroom'
  | 'asr-tool'
  | 'keyframe-extractor'
  | 'social-collect';

const LARGE = { width: 1200, height: 800, minWidth: 900, minHeight: 600 };

const TOOL_WINDOWS: Record<ToolKey, WindowOptions> = {
  'image-splitter': { title: '图片分割工具', width: 900, height: 700 },
  'prompt-gallery': { title: 'GPT Image 2 提示词图库', ...LARGE },
  'lip-sync-video': { title: '口播视频生成', width: 900, height: 700 },
  'motion-replicate': { title: '动作复刻', width: 900, height: 700 },
  'ai-video-edit': { title: 'AI 视频编辑', width: 900, height: 700 },
  'mini-classroom': { title: '小课堂', width: 1100, height: 750 },
  'asr-tool': { title: '语音转字幕', width: 1200, height: 800 },
  'keyframe-extractor': { title: '视频拉片', ...LARGE },
  'social-collect': { title: '社媒采集', ...LARGE },
};

const openWindows = new Map<ToolKey, Window>();

/**
 * Opens the tool's one window, or brings it to the front; `ready` runs on a window that was open already.
 */
async function openToolWindow(
  key: ToolKey,
  query = '',
  ready?: (window: Window) => void | Promise<void>,
): Promise<void> {
  const open = openWindows.get(key);
  if (open && !open.isDestroyed()) {
    // It may still be loading, and would miss what it is sent.
    await open.focus();
    await ready?.(open);
    return;
  }
  const window = createWindow({ ...TOOL_WINDOWS[key], backgroundColor: WINDOW_BACKGROUND });
  openWindows.set(key, window);
  window.on('closed', () => {
    if (openWindows.get(key) === window) openWindows.delete(key);
  });
  await window.loadRoute(`/${key}${query}`);
}

export const openImageSplitterWindow = () => openToolWindow('image-splitter');
export const openLipSyncVideoWindow = () => openToolWindow('lip-sync-video');
export const openMotionReplicateWindow = () => openToolWindow('motion-replicate');
export const openAiVideoEditWindow = () => openToolWindow('ai-video-edit');
export const openMiniClassroomWindow = () => openToolWindow('mini-classroom');
export const openAsrToolWindow = () => openToolWindow('asr-tool');

export function openPromptGalleryWindow(promptId?: number): Promise<void> {
  const wanted = typeof promptId === 'number' && Number.isFinite(promptId) && promptId > 0;
  const query = wanted ? `?promptId=${promptId}` : '';
  return openToolWindow('prompt-gallery', query, (window) => window.loadRoute(`/prompt-gallery${query}`));
}

/** A window that is open already keeps what it shows and is told which report to open. */
export function openKeyframeExtractorWindow({ taskId }: { taskId?: string } = {}): Promise<void> {
  const query = taskId ? `?taskId=${encodeURIComponent(taskId)}` : '';
  return openToolWindow('keyframe-extractor', query, (window) => {
    if (taskId) window.send(IPC_CHANNELS.vudezi.onOpenReport, { taskId });
  });
}

export function openSocialCollectWindow(platform?: string): Promise<void> {
  return openToolWindow('social-collect', platform ? `?platform=${encodeURIComponent(platform)}` : '');
}
