export * from './agentIds';
export * from './editingBackends';
export * from './limits';
export * from './stages';
