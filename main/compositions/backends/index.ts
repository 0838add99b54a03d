export { type BackendExecution, backendExecutionStore } from './BackendExecutionStore';
export { isBackendFailure } from './EditingBackend';
export { editingPlanSchema } from './editingPlan';
export { getEditingBackend, selectBackend } from './selectBackend';
