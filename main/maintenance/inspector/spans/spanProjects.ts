import { projectArgs, projectIdFromResourceId, projectMatch } from '../../storage/projectResources';
import type { SpanCondition } from './measureSpanText';

/** A thread's id also joins the project and the stage by "/". */
const THREAD_SIGNS = '/_-';

/** Spans that a project took part in; `spanProjectId` names the one project that a span is counted under. */
export function spansOfProject(projectId: string): SpanCondition {
  return {
    sql: `(${projectMatch('resourceId')} OR ${projectMatch('threadId', THREAD_SIGNS)})`,
    args: [...projectArgs(projectId), ...projectArgs(projectId, THREAD_SIGNS)],
  };
}

export interface SpanPlace {
  resourceId: string | null;
  threadId: string | null;
}

const UUID = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;

export function spanProjectId({ resourceId, threadId }: SpanPlace): string | undefined {
  return [resourceId, threadId].map((id) => projectIdFromResourceId(id ?? '')).find((id) => UUID.test(id));
}
