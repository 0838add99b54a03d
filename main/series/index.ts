export { applyAdaptationDecision, losesWork, readAdaptationProposal } from './adaptation';
export { readCast } from './cast';
export { describeCast } from './describeCast';
export { whenEpisodesAreDropped } from './episodeFolders';
export { registerSeriesHandlers } from './registerSeriesHandlers';
