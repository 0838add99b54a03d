/** Steps of the orchestrator, and of a supervisor turn. */
export const SUPERVISOR_MAX_STEPS = 60;
export const SUB_AGENT_MAX_STEPS = 60;
/** Delegations one supervisor run may start. */
export const MAX_DELEGATIONS_PER_RUN = 50;
/** After this many steps in a row without a successful tool, a run without a real text is asked for its final output. */
export const LOW_OUTPUT_ITERATION_LIMIT = 14;
