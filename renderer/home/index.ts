export { HomePage } from './HomePage';
export { TopicInput } from './TopicInput';
export { useGoHome, useOpenProject } from './useOpenProject';
