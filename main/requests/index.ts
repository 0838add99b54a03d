export { explainFailure } from './explainFailure';
export { mainLanguage, onMainLanguageChanged, setMainLanguage, translateMain } from './language';
export {
  answer,
  registerIpcHandler,
  registerIpcHandlerOfTwo,
  registerIpcHandlerWithSender,
  sendToAllWindows,
} from './requests';
