export { applyAdaptationDecision, readAdaptationProposal } from './adaptation';
export { registerSeriesHandlers } from './registerSeriesHandlers';
