export { onMainLanguageChanged, setMainLanguage, translateMain } from './language';
export {
  createMainWindow,
  getMainWindow,
  letMainWindowCloseWhen,
  onMainWindowChanged,
  showMainWindow,
} from './mainWindow';
export * from './monitoring';
export { registerNotificationHandlers } from './registerNotificationHandlers';
export {
  registerFilePickerHandlers,
  registerNavigationHandlers,
  registerToolWindowHandlers,
} from './registerWindowHandlers';
export { answer, registerIpcHandler, registerIpcHandlerWithSender, sendToAllWindows } from './requests';
export { type McpServerStatus, summarizeMcpStatus, TrayMenu, type TraySources } from './TrayMenu';
export { openKeyframeExtractorWindow } from './toolWindows';
export { saveWindowBounds } from './windowBounds';
