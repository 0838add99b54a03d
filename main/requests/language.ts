import { createTranslator } from '../../common/text';
import { hasHostedService } from '../remote';

// Asked for each text: while the program loads, the other file may not have been read yet.
const translator = createTranslator(undefined, () => hasHostedService());

/** The text of a key in the main process's language. */
export const translateMain = translator.translate;

export const mainLanguage = translator.language;

export const setMainLanguage = translator.setLanguage;

export const onMainLanguageChanged = translator.onLanguageChanged;
