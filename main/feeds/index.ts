export { inspirationSummaryHandler } from './inspirationSummaryHandler';
export { registerInspirationHandlers } from './registerInspirationHandlers';
