import type { WorkflowStep } from '../../../platform/agents';
import { planSchema } from './runPlannedSteps';

/** Checks the plan before anything begins, and says how long it is. */
export const prepareSteps: WorkflowStep = {
  id: 'prepare-steps',
  execute: async ({ input }) => {
    const plan = planSchema.parse(input);
    return { ...plan, stepCount: plan.steps.length };
  },
};
