import { z } from 'zod';
import { type Canvas, type NodeOrder, pictureOf, splitPrompt } from '../../common/canvas';
import { textOf } from '../../common/json';
import { type AgentTool, defineTool } from '../../platform/agents';
import { OssService } from '../account';
import { NODE_ID_DESCRIPTION, orderMedium, PROMPT_WITHOUT_NODE } from './context/orderMedium';
import { TOOL_IDS } from './toolIds';

export function createGenerateVideoTool(): AgentTool {
  return defineTool({
    id: TOOL_IDS.generateVideo,
    description:
      'Submit a video generation task to the background task queue. Returns immediately with a taskId — the video will be generated asynchronously.',
    requireApproval: false,
    inputSchema: z.object({
      prompt: z.string().optional().describe(`What happens in the video; ${PROMPT_WITHOUT_NODE}`),
      nodeId: z
        .string()
        .optional()
        .describe(`${NODE_ID_DESCRIPTION} While the picture that leads to it is being made, the call waits.`),
      model: z.string().optional(),
      negativePrompt: z.string().optional(),
      audioUrl: z.string().optional(),
      resolution: z.enum(['720P', '1080P']).default('720P'),
      ratio: z.enum(['16:9', '9:16', '1:1', '4:3', '3:4']).default('16:9'),
      duration: z.number().int().min(2).max(15).default(5),
      promptExtend: z.boolean().default(true),
      watermark: z.boolean().default(false),
      seed: z.number().int().optional(),
    }),
    async execute({ nodeId, ...args }, context) {
      let textOnly: string | undefined;
      return orderMedium(context, {
        type: 'generate-video',
        name: 'Video generation',
        nodeId,
        args: { ...args, label: 'Agent Video' },
        forNode: {
          kind: 'aiVideo',
          allowTextOnly: true,
          addTo: ({ prompt, model, duration }) => ({
            prompt: prompt || args.prompt,
            model: model || args.model,
            duration: duration || args.duration,
          }),
          waitsForPictures: true,
          async review(order, canvas) {
            textOnly = await whyTextOnly(order);
            if (textOnly) beginWithFirstFrame(order, canvas);
          },
          describe: () => textOnly && `It is made from text alone: ${textOnly}.`,
        },
      });
    },
  });
}

/** Takes out the pictures that the gateway could not fetch. Answers the reason when none is left. */
async function whyTextOnly({ channel, request }: NodeOrder): Promise<string | undefined> {
  if (channel !== 'video:generate') return undefined;
  const { imageUrls = [] } = request;
  if (imageUrls.length === 0) return 'no picture leads to the node';
  const reachable = imageUrls.filter((url) => /^https?:/.test(url));
  if (reachable.length === imageUrls.length) return undefined;
  // The gateway reads the project's pictures out of the cloud.
  const storage = await OssService.testConnection();
  if (storage.success) return undefined;
  request.imageUrls = reachable;
  return reachable.length === 0 ? `no cloud storage for its picture (${storage.message})` : undefined;
}

/** The film's own prompt says what moves. Who and where, only the picture would have shown. */
function beginWithFirstFrame({ channel, request }: NodeOrder, { nodes, edges }: Canvas): void {
  if (channel !== 'video:generate') return;
  const sources = edges.filter(({ target }) => target === request.nodeId).map(({ source }) => source);
  const pictures = nodes.filter((node) => sources.includes(node.id) && pictureOf(node) !== undefined);
  const [firstFrame] = pictures.flatMap(({ data }) => textOf(data.prompt)?.trim() || []);
  if (firstFrame) request.prompt = `${splitPrompt(firstFrame).words}\n${request.prompt}`;
}
