export { type Answer, Double } from './Double';
export { holds, type Match, type RecordedRequest } from './RecordedRequest';
