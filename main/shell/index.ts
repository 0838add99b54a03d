export {
  createMainWindow,
  getMainWindow,
  letMainWindowCloseWhen,
  onMainWindowChanged,
  showMainWindow,
  WINDOW_BACKGROUND,
} from './mainWindow';
export * from './monitoring';
export { registerNotificationHandlers } from './registerNotificationHandlers';
export {
  registerFilePickerHandlers,
  registerNavigationHandlers,
  registerToolWindowHandlers,
} from './registerWindowHandlers';
export { showProjectNotification } from './showProjectNotification';
export { summarizeMcpStatus, TrayMenu } from './TrayMenu';
export { tellOfDamagedFile } from './tellOfDamagedFile';
export { openAddress, openKeyframeExtractorWindow } from './toolWindows';
export { saveWindowBounds } from './windowBounds';
