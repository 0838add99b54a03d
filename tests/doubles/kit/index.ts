export { type Answer, Double } from './Double';
export { gate } from './gate';
export { holds, type Match, type RecordedRequest } from './RecordedRequest';
