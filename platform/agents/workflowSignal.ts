import { AsyncLocalStorage } from 'node:async_hooks';

/** Set while a workflow step executes: agents that it starts follow the workflow run without being handed its signal. */
export const workflowSignal = new AsyncLocalStorage<AbortSignal>();
