export {
  registerAnnouncementHandlers,
  registerCanvasShareHandlers,
  registerHomeBannerHandlers,
  registerMiniClassroomHandlers,
  registerPromptHandlers,
} from './registerCatalogHandlers';
