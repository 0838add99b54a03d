export { HomePage } from './HomePage';
export { ProjectFrame } from './ProjectFrame';
export { TopicInput } from './TopicInput';
export { useGoHome, useOpenProject } from './useOpenProject';
