export { createTranslator } from './createTranslator';
export { cutText, cutWithMark } from './cutText';
export { decodeMarkup } from './decodeMarkup';
export { decodeText, markedEncodingOf } from './decodeText';
export { formatMinutesSeconds } from './formatMinutesSeconds';
export { chooseUiLanguage, FALLBACK_LANGUAGE, type UiLanguage } from './languages';
export { quoteNames } from './quoteNames';
export { stripTags } from './stripTags';
export { type TextValues, type Translate, translate } from './translate';
