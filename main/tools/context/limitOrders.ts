import type { RequestContext, ToolContext } from '../../../platform/agents';

/** The name under which the request context carries the rule. */
const CONTEXT_KEY = 'mayOrder';

/** From now on the agents of a run make media only for nodes that `mayOrder` accepts. */
export function limitContextOrders(
  requestContext: RequestContext,
  mayOrder: (nodeId: string) => boolean,
): void {
  requestContext.set(CONTEXT_KEY, mayOrder);
}

/** Throws what the model should know when the run was not asked for this medium. */
export function assertMayOrder({ requestContext }: Pick<ToolContext, 'requestContext'>, nodeId = ''): void {
  const mayOrder = requestContext.get(CONTEXT_KEY);
  if (typeof mayOrder !== 'function' || mayOrder(nodeId)) return;
  throw new Error(
    'Not ordered: this run makes only the open nodes that were named to you, each once. All else is for the next run, which the user starts. Go on without it.',
  );
}
