export { explainFailure } from './explainFailure';
export { onMainLanguageChanged, setMainLanguage, translateMain } from './language';
export {
  answer,
  registerIpcHandler,
  registerIpcHandlerOfTwo,
  registerIpcHandlerWithSender,
  sendToAllWindows,
} from './requests';
