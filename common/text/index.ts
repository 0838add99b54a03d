export { createTranslator } from './createTranslator';
export { cutText, cutWithMark } from './cutText';
export { formatMinutesSeconds } from './formatMinutesSeconds';
export { isRightToLeft } from './isRightToLeft';
export { chooseUiLanguage, FALLBACK_LANGUAGE, type UiLanguage } from './languages';
export { quoteNames } from './quoteNames';
export { stripTags } from './stripTags';
export { type TextValues, type Translate, translate } from './translate';
