/*
 * Defines the agent tool that orders pictures, from a prompt or for a node of the canvas. The call
 * is handed to `orderMedium` together with two hooks: `addTo` fills gaps in the node's data, and
 * `review` can add a wording to the request that does without reference pictures.
 */
import { z } from 'zod';
import { tellPicture } from '../../common/canvas';
import { type AgentTool, defineTool } from '../../platform/agents';
import { readCast } from '../series';
import { NODE_ID_DESCRIPTION, orderMedium, PROMPT_WITHOUT_NODE } from './context/orderMedium';
import { getContextWorkflowStep } from './context/workflowStep';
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
        .optional()
        .describe(`What the image shows: subject, light, composition, style; ${PROMPT_WITHOUT_NODE}`),
      nodeId: z
        .string()
        .optional()
        .describe(`${NODE_ID_DESCRIPTION} While pictures that lead to it are being made, the call waits.`),
      model: z
        .string()
        .optional()
        .describe('Model name for image generation (default: the image model of the settings)'),
      size: z
        .string()
        .default('1024x1024')
        .describe('Image size, such as "1024x1024", "1536x1024" or "1024x1536"'),
      n: z.number().int().min(1).max(10).default(1).describe('Number of images to generate'),
    }),
    execute: ({ nodeId, ...args }, context) =>
      orderMedium(context, {
        type: 'generate-image',
        name: 'Image generation',
        nodeId,
        args: { ...args, label: 'Agent Image' },
        forNode: {
          kind: 'aiImage',
          waitsForPictures: true,
          // The node's own prompt and model come first; those of the call step in only where the
          // node has none or an empty one.
          addTo: ({ prompt, model }) => ({ prompt: prompt || args.prompt, model: model || args.model }),
          async review({ channel, request }, canvas) {
            // In a talk the user decides what is made without its pictures.
            if (channel !== 'image:generate' || !getContextWorkflowStep(context)) return;
            // A request without reference pictures has none to lose, so it needs no second
            // wording.
            if (request.referenceImageDataUrls.length === 0 && !request.otherReferenceUrls) return;
            const words = tellPicture(canvas, request.nodeId, await readCast(request.projectId));
            // The request is changed in place, as `review` returns nothing; its other fields, the
            // reference pictures among them, stay as they are.
            Object.assign(request, { promptWithoutPictures: words });
          },
        },
      }),
  });
}
