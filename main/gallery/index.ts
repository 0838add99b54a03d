export {
  registerAnnouncementHandlers,
  registerHomeBannerHandlers,
  registerMiniClassroomHandlers,
  registerOssHandlers,
  registerPromptHandlers,
} from './registerGalleryHandlers';
