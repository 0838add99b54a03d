export { createTranslator } from './createTranslator';
export { decodeText } from './decodeText';
export { formatMinutesSeconds } from './formatMinutesSeconds';
export { chooseUiLanguage, FALLBACK_LANGUAGE, type UiLanguage } from './languages';
export { EN_UI_STRINGS, ZH_UI_STRINGS } from './tables';
export { type TextValues, translate } from './translate';
