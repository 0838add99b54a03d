export { explainFailure } from './explainFailure';
export { onMainLanguageChanged, setMainLanguage, translateMain } from './language';
export { answer, registerIpcHandler, registerIpcHandlerWithSender, sendToAllWindows } from './requests';
