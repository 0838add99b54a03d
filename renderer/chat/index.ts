export { ComposerTextarea, type ComposerTextareaProps } from './composer/ComposerTextarea';
export { ChatModelMenu } from './composer/ProjectControls';
export { ProjectGuide } from './guide/ProjectGuide';
export { SkillPill } from './list/SkillPill';
export { ChatPanel } from './panel/ChatPanel';
export { type PickedImage, pickImageAsDataUrl } from './pickImageAsDataUrl';
export { StageIcon } from './StageIcon';
export { TalkNews } from './TalkNews';
