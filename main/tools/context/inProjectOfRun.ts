import type { AgentTool, RequestContext } from '../../../platform/agents';

/** The run's own project wins over the one that a model has written. */
export function projectOfRun(toolId: string, given: string, requestContext: RequestContext): string {
  const projectId = requestContext.text('projectId') ?? given;
  if (projectId !== given) {
    console.warn(
      `[${toolId}] LLM provided projectId="${given}" but context has "${projectId}" — using context value`,
    );
  }
  return projectId;
}

/** The same tool, which works in the project of the run, whatever its input says. */
export function inProjectOfRun(tool: AgentTool): AgentTool {
  const { id, inputSchema } = tool;
  const takesProject = 'shape' in inputSchema && 'projectId' in (inputSchema.shape as object);
  if (!takesProject) return tool;
  return {
    ...tool,
    execute(input, context) {
      const { requestContext } = context;
      const given: string | undefined = input.projectId ?? requestContext.text('projectId');
      const projectId = given && projectOfRun(id, given, requestContext);
      return tool.execute({ ...input, ...(projectId && { projectId }) }, context);
    },
  };
}
