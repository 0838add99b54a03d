import { z } from 'zod';
import { type AgentTool, defineTool } from '../../platform/agents';
import { NODE_ID_DESCRIPTION, orderMedium } from './context/orderMedium';
import { TOOL_IDS } from './toolIds';

export function createGenerateImageTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generateImage,
    description:
      'Submit an image generation task to the background task queue. Returns immediately with a taskId — the image will be generated asynchronously.',
    requireApproval: false,
    inputSchema: z.object({
      prompt: z
        .string()
        .describe(
          'Text description of the image to generate. Be specific about subject, style, lighting, composition, and mood.',
        ),
      nodeId: z.string().optional().describe(NODE_ID_DESCRIPTION),
      model: z
        .string()
        .optional()
        .describe('Model name for image generation (default: the image model of the settings)'),
      size: z
        .string()
        .default('1024x1024')
        .describe(
          'Image size. gpt-image-2: "1024x1024", "1536x1024" (landscape), "1024x1536" (portrait) or "auto". dall-e-3: "1024x1024", "1792x1024" or "1024x1792".',
        ),
      n: z
        .number()
        .int()
        .min(1)
        .max(10)
        .default(1)
        .describe('Number of images to generate (1-10). For dall-e-3, only n=1 is supported.'),
    }),
    execute: ({ nodeId, ...args }, context) =>
      orderMedium(context, {
        type: 'generate-image',
        name: 'Image generation',
        nodeId,
        args: { ...args, label: 'Agent Image' },
        forNode: {
          kind: 'aiImage',
          addTo: ({ prompt, model }) => ({ prompt: prompt || args.prompt, model: model || args.model }),
        },
      }),
  });
}
