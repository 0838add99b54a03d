export { applyAdaptationDecision, losesWork, readAdaptationProposal } from './adaptation';
export { readCast } from './cast';
export { registerSeriesHandlers } from './registerSeriesHandlers';
