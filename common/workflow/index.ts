export * from './findLastFailure';
export * from './WorkflowRun';
