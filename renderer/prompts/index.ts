export { PromptImagesSignIn } from './PromptImagesSignIn';
export { PromptWall } from './PromptWall';
