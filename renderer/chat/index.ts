export { ComposerTextarea, type ComposerTextareaProps } from './composer/ComposerTextarea';
export { ProjectGuide } from './guide/ProjectGuide';
export { ChatPanel } from './panel/ChatPanel';
export { type PickedImage, pickImageAsDataUrl } from './pickImageAsDataUrl';
export { StageIcon } from './StageIcon';
