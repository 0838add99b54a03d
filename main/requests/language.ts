import { createTranslator } from '../../common/text';
import { hasHostedService } from '../service-config';

const translator = createTranslator(undefined, hasHostedService);

/** The text of a key in the main process's language. */
export const translateMain = translator.translate;

export const mainLanguage = translator.language;

export const setMainLanguage = translator.setLanguage;

export const onMainLanguageChanged = translator.onLanguageChanged;
