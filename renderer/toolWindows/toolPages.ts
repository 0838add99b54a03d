/*
 * Maps the route of each tool window to its icon and to a function that loads its page. The icons
 * are imported at once, while a page's module is fetched only when its `load` is called.
 */
import {
  Captions,
  Clapperboard,
  Download,
  GraduationCap,
  Grid2x2,
  Images,
  type LucideIcon,
  Mic,
  PersonStanding,
  Play,
  ScanSearch,
} from 'lucide-react';
import type { ComponentType } from 'react';
import type { ToolRoute } from '../../common/toolWindows';

/** `query` is what the window's address carried when it was opened. */
type ToolPage = ComponentType<{ query: URLSearchParams }>;

interface OpenTool {
  Icon: LucideIcon;
  /** Its page, in a file of its own that only this window loads. */
  load: () => Promise<ToolPage>;
}

/**
 * The mapped type wants an entry for every `ToolRoute`, so a route added there does not compile
 * until it has a page here.
 */
export const TOOL_PAGES: { [Route in ToolRoute]: OpenTool } = {
  'image-splitter': {
    Icon: Grid2x2,
    // `import()` answers the whole module, so the component is taken out by name; `load` yields
    // the component itself, not the `{ default }` object that React's `lazy` expects.
    load: async () => (await import('./imageSplitter/ImageSplitter')).ImageSplitter,
  },
  'prompt-gallery': {
    Icon: Images,
    load: async () => (await import('./promptGallery/PromptGallery')).PromptGallery,
  },
  'lip-sync-video': { Icon: Mic, load: async () => (await import('./lipSync/LipSyncTool')).LipSyncTool },
  'motion-replicate': {
    Icon: PersonStanding,
    load: async () => (await import('./motionReplicate/MotionReplicateTool')).MotionReplicateTool,
  },
  'ai-video-edit': {
    Icon: Clapperboard,
    load: async () => (await import('./aiVideoEdit/AiVideoEditTool')).AiVideoEditTool,
  },
  'mini-classroom': {
    Icon: GraduationCap,
    load: async () => (await import('./classroom/MiniClassroom')).MiniClassroom,
  },
  'asr-tool': { Icon: Captions, load: async () => (await import('./subtitles/SubtitleTool')).SubtitleTool },
  'keyframe-extractor': {
    Icon: ScanSearch,
    // Route and folder need not match: this one opens the page from `breakdown`.
    load: async () => (await import('./breakdown/BreakdownTool')).BreakdownTool,
  },
  'social-collect': {
    Icon: Download,
    load: async () => (await import('./socialCollect/SocialCollectWindow')).SocialCollectWindow,
  },
  'zeravuraru-preview': {
    Icon: Play,
    load: async () => (await import('./filmPreview/FilmPreview')).FilmPreview,
  },
};
