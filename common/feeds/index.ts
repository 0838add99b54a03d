export { classifyAd, classifyAdWithSettings, mergeAdKeywords } from './classifyAd';
export { explainFeedError, SIGNED_OUT } from './explainFeedError';
export type * from './InspirationEntry';
