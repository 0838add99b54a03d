export {
  registerAnnouncementHandlers,
  registerCanvasShareHandlers,
  registerHomeBannerHandlers,
  registerMiniClassroomHandlers,
  registerOssHandlers,
  registerPromptHandlers,
} from './registerGalleryHandlers';
