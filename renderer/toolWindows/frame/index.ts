export type { JobParts } from './JobParts';
export { ToolDrop } from './ToolDrop';
export { ToolJob } from './ToolJob';
export { ToolPath } from './ToolPath';
export { ToolProgress } from './ToolProgress';
export { ToolSource } from './ToolSource';
export { ToolWindow } from './ToolWindow';
