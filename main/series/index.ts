export { applyAdaptationDecision, losesWork, readAdaptationProposal } from './adaptation';
export { registerSeriesHandlers } from './registerSeriesHandlers';
