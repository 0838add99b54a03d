export { applyAdaptationDecision } from './adaptation';
export { createConfirmShortDramaAdaptationTool } from './confirmAdaptationTool';
export { registerSeriesHandlers } from './registerSeriesHandlers';
