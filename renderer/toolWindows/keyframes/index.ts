export { useKeyframeJob } from './useKeyframeJob';
