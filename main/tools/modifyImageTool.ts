/*
 * Edits a picture of a project once the user has approved it. The project's id comes from the
 * context, and the path is resolved against that project before the edit is ordered, so a path
 * that is turned down costs no request. Success and failure both come back as a result with a
 * success flag.
 */
import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { editProjectImage } from '../generation';
import { explainFailure } from '../requests';
import { resolveToolPath } from './context/guardPath';
import { getContextProjectId, NO_PROJECT } from './context/projectContext';
import { TOOL_IDS } from './toolIds';

export function createModifyImageTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.modifyImage,
    description:
      'Edit an existing image using the New API /v1/images/edits endpoint. Provide the source image path and editing instructions. Default model: dall-e-3.',
    requireApproval: true,
    inputSchema: z.object({
      imagePath: z.string().describe('Path of the source image within the project, relative or absolute'),
      prompt: z
        .string()
        .describe('Editing instructions - what to change, add, remove, or adjust in the image'),
      model: z.string().default('dall-e-3').describe('Model name for image editing (default: dall-e-3)'),
      size: z
        .string()
        .default('1024x1024')
        .describe('Size of the result, such as "1024x1024", "1536x1024" or "1024x1536"'),
      n: z.number().int().min(1).max(10).default(1).describe('Number of images to generate (1-10)'),
    }),
    async execute({ imagePath, ...edit }, context) {
      try {
        const projectId = getContextProjectId(context);
        // Thrown inside the try, so that the model gets it as an answer and not as an exception.
        if (!projectId) throw new Error(`图片编辑失败: ${NO_PROJECT}`);
        const file = resolveToolPath(projectId, imagePath);
        // The resolved file takes the place of imagePath, and the abort signal goes along so that
        // the edit can end with the call.
        const made = await editProjectImage({ ...edit, projectId, file, signal: context.abortSignal });
        return { success: true as const, ...made };
      } catch (error) {
        return { success: false as const, error: explainFailure(error) };
      }
    },
  });
}
