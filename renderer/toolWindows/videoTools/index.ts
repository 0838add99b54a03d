export { ModelLine } from './ModelLine';
export { usePickedPicture, usePickedSound } from './mediaPickers';
export { SourceFilmTool } from './SourceFilmTool';
export { StartButton } from './StartButton';
export { ToolInput } from './ToolInput';
export { useToolModel } from './useToolModel';
export { useToolRun } from './useToolRun';
export { useToolTasks } from './useToolTasks';
export { VideoToolWindow } from './VideoToolWindow';
