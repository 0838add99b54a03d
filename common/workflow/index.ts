export * from './WorkflowRun';
