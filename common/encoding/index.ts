export { decodeMarkup } from './decodeMarkup';
export { decodeText, markedEncodingOf } from './decodeText';
