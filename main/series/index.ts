export { applyAdaptationDecision, losesWork, readAdaptationProposal } from './adaptation';
export { describeCast } from './describeCast';
export { registerSeriesHandlers } from './registerSeriesHandlers';
