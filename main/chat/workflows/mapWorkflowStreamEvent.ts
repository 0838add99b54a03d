import { isPlainObject } from '../../../common/json';
import type { StreamEvent } from '../../../platform/agents';

export type WorkflowStreamEvent =
  | { type: 'step-start'; stepId: string; agentId: string }
  /** An event of the agent at work in the step that started last. */
  | { type: 'step-output'; event: StreamEvent }
  | { type: 'step-result'; stepId: string }
  | { type: 'finish' }
  | { type: 'canceled' };

/** What a workflow step writes before its agent starts. */
export const STEP_START_KIND = 'tessaloom-step-start';

/** What an event of a run's stream means for the chats; nothing for most of them. */
export function mapWorkflowStreamEvent({ type, payload }: StreamEvent): WorkflowStreamEvent | undefined {
  const idOf = (value: unknown) => String(value ?? 'unknown');
  switch (type) {
    case 'workflow-step-start': {
      const stepId = idOf(payload.id);
      return { type: 'step-start', stepId, agentId: stepId };
    }
    case 'workflow-step-output': {
      const { output } = payload;
      if (!isPlainObject(output)) return undefined;
      if (output.kind === STEP_START_KIND) {
        const stepId = idOf(output.stepId);
        return { type: 'step-start', stepId, agentId: idOf(output.agentId ?? stepId) };
      }
      return { type: 'step-output', event: { payload: {}, ...output } as StreamEvent };
    }
    case 'workflow-step-result':
      return { type: 'step-result', stepId: idOf(payload.id) };
    case 'workflow-finish':
      return { type: 'finish' };
    case 'workflow-canceled':
      return { type: 'canceled' };
    default:
      return undefined;
  }
}
