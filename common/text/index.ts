export { createTranslator } from './createTranslator';
export { cutText } from './cutText';
export { decodeMarkup } from './decodeMarkup';
export { decodeText } from './decodeText';
export { formatMinutesSeconds } from './formatMinutesSeconds';
export { chooseUiLanguage, FALLBACK_LANGUAGE, type UiLanguage } from './languages';
export { stripTags } from './stripTags';
export { EN_UI_STRINGS, ZH_UI_STRINGS } from './tables';
export { type TextValues, translate } from './translate';
