export * from './answers';
export { expandShareText, idIn, isLink, splitShareText } from './shareText';
