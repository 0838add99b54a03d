export {
  type AdVerdict,
  BUILTIN_AD_KEYWORDS,
  classifyAd,
  classifyAdWithSettings,
  mergeAdKeywords,
} from './classifyAd';
export { explainFeedError, SIGNED_OUT } from './explainFeedError';
export type * from './InspirationEntry';
