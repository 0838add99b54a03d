import { projectArgs, projectMatch, uuidAtStartOf } from '../../storage/projectResources';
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

export function spanProjectId({ resourceId, threadId }: SpanPlace): string | undefined {
  return uuidAtStartOf(resourceId ?? '') ?? uuidAtStartOf(threadId ?? '');
}
