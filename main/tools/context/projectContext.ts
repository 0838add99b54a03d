import { messageOf } from '../../../common/errors';
import type { ToolContext } from '../../../platform/agents';
import { ProtectedFile } from './guardPath';

export const NO_PROJECT = '缺少项目上下文';

/** The project of the run. A model never names one to the tools that use this. */
export function getContextProjectId({ requestContext }: ToolContext): string | undefined {
  return requestContext.text('projectId');
}

export function getContextEpisodeId({ requestContext }: ToolContext): string | undefined {
  return requestContext.text('episodeId');
}

/** The project of the run; outside of one, the project that the call names. */
export function resolveToolProjectId(fromInput: string | undefined, { requestContext }: ToolContext): string {
  const projectId = requestContext.text('projectId') ?? fromInput?.trim();
  if (!projectId) throw new Error('projectId is required (from request context or tool input)');
  return projectId;
}

export interface ToolFailure {
  success: false;
  message: string;
}

/**
 * Runs a tool's work for the project of the run. Every failure becomes an answer for the model, begun with `failure`
 * ("读取失败: "); a refusal of the path guard says by itself what to do instead.
 */
export async function answerForProject<Answer>(
  context: ToolContext,
  failure: string,
  work: (projectId: string) => Promise<Answer>,
): Promise<Answer | ToolFailure> {
  const projectId = getContextProjectId(context);
  if (!projectId) return { success: false, message: `${failure}${NO_PROJECT}` };
  try {
    return await work(projectId);
  } catch (error) {
    const reason = messageOf(error, '未知错误');
    return { success: false, message: error instanceof ProtectedFile ? reason : `${failure}${reason}` };
  }
}
