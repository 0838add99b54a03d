export { applyAdaptationDecision, losesWork, readAdaptationProposal } from './adaptation';
export { readCast } from './cast';
export { describeCast } from './describeCast';
export { registerSeriesHandlers } from './registerSeriesHandlers';
