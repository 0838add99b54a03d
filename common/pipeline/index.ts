export * from './agentIds';
export * from './editingBackends';
export * from './frontmatter';
export * from './limits';
export * from './stageDocument';
export * from './stages';
