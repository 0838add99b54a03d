export * from './answers';
export { readLinked } from './readLinked';
export { expandShareText, type FollowedLinks, idIn, isLink, pastedLink, splitShareText } from './shareText';
