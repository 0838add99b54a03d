export * from './multiDialogue';
