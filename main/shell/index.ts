export { explainFailure } from './explainFailure';
export { setMainLanguage, translateMain } from './language';
export {
  createMainWindow,
  getMainWindow,
  letMainWindowCloseWhen,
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
export { answer, registerIpcHandler, registerIpcHandlerWithSender, sendToAllWindows } from './requests';
export { showProjectNotification } from './showProjectNotification';
export { summarizeMcpStatus, TrayMenu } from './TrayMenu';
export { tellOfDamagedFile } from './tellOfDamagedFile';
export { openKeyframeExtractorWindow } from './toolWindows';
export { saveWindowBounds } from './windowBounds';
